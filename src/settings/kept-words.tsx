/**
 * Whoever loses a right in the middle of a text keeps the text, for them to copy. Its field goes with the right, or is
 * locked, so that what stands in it is read just before.
 */
import { Component, type ReactNode } from "react";
import type { KeptText } from "../application/navigation/shell-dialogs";
import { KeptTexts } from "./kept-texts";
import "./kept-words.css";

type Field = HTMLInputElement | HTMLTextAreaElement;

const FIELDS = 'textarea, input:is(:not([type]), [type="text"], [type="url"]):not([role="combobox"])';

interface KeptWordsProps {
  /** Where somebody writes. They have been asked before they leave it. */
  place: string;
  /** What they may do there. */
  rights: string;
  /** Hears what was unsaved when the place was left. */
  onLeave: (words: readonly KeptText[]) => void;
  /** Gets the words that are left. */
  children: (left: ReactNode) => ReactNode;
}

export class KeptWords extends Component<KeptWordsProps, { left: readonly KeptText[] }> {
  override state: { left: readonly KeptText[] } = { left: [] };
  /** What stood in the fields before somebody wrote there. */
  private readonly before = new Map<Field, string>();

  /** What stood there when a right was lost, in fields that were still open right after. */
  private atRisk: ReadonlyMap<Field, KeptText> = new Map();
  /** A dialog may hear of it by another answer, a moment later, and lock its fields only then. */
  private readonly locks = new MutationObserver(() => {
    this.keepLost((field) => field.matches(":disabled") && this.isUnsaved(field));
  });

  override componentDidMount() {
    document.addEventListener("focusin", this.noteField);
    this.locks.observe(document, { attributeFilter: ["disabled"], subtree: true });
  }

  override componentWillUnmount() {
    document.removeEventListener("focusin", this.noteField);
    this.locks.disconnect();
    this.props.onLeave([...this.unsaved().values()]);
  }

  override getSnapshotBeforeUpdate({ place, rights }: KeptWordsProps): ReadonlyMap<Field, KeptText> | null {
    return place === this.props.place && rights === this.props.rights ? null : this.unsaved();
  }

  override componentDidUpdate(
    { place, onLeave }: KeptWordsProps,
    _: unknown,
    unsaved: ReadonlyMap<Field, KeptText> | null,
  ) {
    if (!unsaved) return;
    if (place === this.props.place) {
      this.atRisk = unsaved;
      this.keepLost((field) => !field.isConnected || field.matches(":disabled"));
    } else {
      this.atRisk = new Map();
      this.setState({ left: [] });
      onLeave([...unsaved.values()]);
    }
  }

  private keepLost(isLost: (field: Field) => boolean): void {
    const lost = [...this.atRisk].filter(([field]) => isLost(field));
    if (lost.length === 0) return;
    this.atRisk = new Map([...this.atRisk].filter(([field]) => !isLost(field)));
    this.setState(({ left }) => ({ left: [...left, ...lost.map(([, words]) => words)] }));
  }

  private readonly noteField = ({ target }: FocusEvent) => {
    for (const field of this.before.keys()) {
      if (!field.isConnected) this.before.delete(field);
      else if (isSaved(field)) this.before.set(field, field.value);
    }
    if (!(target instanceof Element && target.matches(FIELDS))) return;
    const field = target as Field;
    if (!this.isUnsaved(field)) this.before.set(field, field.value);
  };

  private isUnsaved(field: Field): boolean {
    const { value } = field;
    return value.trim() !== "" && value !== (this.before.get(field) ?? value) && !isSaved(field);
  }

  private unsaved(): ReadonlyMap<Field, KeptText> {
    const fields = [...this.before.keys()].filter((field) => field.isConnected && this.isUnsaved(field));
    return new Map(fields.map((field) => [field, { label: nameOf(field), text: field.value }]));
  }

  override render() {
    const { left } = this.state;
    return this.props.children(left.length > 0 && <LeftWords words={left} />);
  }
}

/** A form that is saved as a whole says so itself. */
function isSaved(field: Field): boolean {
  return field.closest("[data-saved]") !== null;
}

function nameOf(field: Field): string {
  return field.getAttribute("aria-label") ?? field.labels?.[0]?.textContent ?? "What you wrote";
}

function comeIntoSight(shown: HTMLElement | null): void {
  shown?.scrollIntoView({ block: "nearest" });
}

function LeftWords({ words }: { words: readonly KeptText[] }) {
  return (
    <section ref={comeIntoSight} className="banner warning kept-words" role="alert">
      <p>You can't change this any more. What you wrote hasn't been saved, but you can still copy it.</p>
      <KeptTexts words={words} />
    </section>
  );
}
