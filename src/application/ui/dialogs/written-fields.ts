/** Whether the fields within an element hold something that somebody has written or chosen. */
type Field = HTMLInputElement | HTMLSelectElement | HTMLTextAreaElement;

const FIELDS = "input, select, textarea";
const CHOICES = ["checkbox", "radio", "range", "color", "select-one", "select-multiple"];
/** They look for something, or show who somebody is. */
const UNMISSED_TYPES = ["search", "password", "file"];
/** Others say so themselves, as does what asks for its own sake before it is left, or saves itself then. */
const UNMISSED = '[role="combobox"], [autocomplete="one-time-code"], [data-unmissed], [data-unmissed] *';

/** What can be chosen outside of a form holds at once, or only filters. */
function isMissed(field: Field, withChoices: boolean): boolean {
  if (UNMISSED_TYPES.includes(field.type) || field.matches(UNMISSED)) return false;
  return !CHOICES.includes(field.type) || (withChoices && field.form !== null);
}

function textOf(field: Field): string {
  const isTicked = field.type === "checkbox" || field.type === "radio";
  return isTicked ? String((field as HTMLInputElement).checked) : field.value;
}

/** What may come before a change of a field, and the changes themselves. Some tools that fill in fields tell of `change` alone. */
const BEFORE = ["focusin", "pointerdown", "keydown", "beforeinput"];
const CHANGES = ["input", "change", "paste", "drop"];

export interface WatchedFields {
  areWritten: () => boolean;
  stop: () => void;
}

export function watchFields(element: HTMLElement, withChoices: boolean): WatchedFields {
  const life = new AbortController();
  const options = { capture: true, signal: life.signal };
  /** Fields may also be filled by what has been loaded: that isn't the person's. */
  const untouched = new Map<Field, string>();
  const touched = new Map<Field, string>();
  const remember = () => {
    untouched.clear();
    for (const field of element.querySelectorAll<Field>(FIELDS)) untouched.set(field, textOf(field));
  };
  const touch = ({ target }: Event) => {
    if (!(target instanceof Element && target.matches(FIELDS))) return;
    const changed = target as Field;
    if (!touched.has(changed)) touched.set(changed, untouched.get(changed) ?? "");
    // One choice takes back another.
    for (const [field, before] of untouched) {
      const isAlternative = field.type === "radio" && field.name === changed.name;
      if (isAlternative && !touched.has(field)) touched.set(field, before);
    }
  };
  remember();
  for (const name of BEFORE) element.addEventListener(name, remember, options);
  for (const name of CHANGES) element.addEventListener(name, touch, options);
  return {
    // A field that is gone has done its work, or what is around it has kept what it held.
    areWritten: () =>
      [...touched].some(
        ([field, before]) =>
          element.contains(field) && isMissed(field, withChoices) && textOf(field) !== before,
      ),
    stop: () => life.abort(),
  };
}
