/** Fields for a choice from a long list: one thing, or several that stand as chips. The list opens over the page. */
import { ChevronDown } from "lucide-react";
import { type ReactNode, useId, useMemo, useState } from "react";
import { ModalDialog } from "../dialogs/dialog";
import { FormField } from "../forms/forms";
import { isRightToLeft } from "../viewport";
import type { ChoiceGroup, ChoiceSource, ChosenKind } from "./choice-kinds";
import { ChoiceList } from "./choice-list";
import { ChosenChips } from "./chosen-chips";
import "./choice-field.css";

interface FieldProps<Item> {
  label: string;
  hint?: string;
  disabled?: boolean;
  kind: ChosenKind<Item>;
  from: ChoiceSource<Item>;
}

interface ChoiceProps<Item> extends Omit<FieldProps<Item>, "hint"> {
  id?: string;
  chosen: Item | null;
  /** What it means to choose nothing. */
  none: string;
  onChoose: (item: Item | null) => void;
}

export function ChoiceField<Item>({ hint, ...choice }: FieldProps<Item> & Omit<ChoiceProps<Item>, "id">) {
  const id = useId();
  return (
    <FormField id={id} label={choice.label} hint={hint}>
      <Choice id={id} {...choice} />
    </FormField>
  );
}

/** For a line that says by itself what is chosen there. */
export function Choice<Item>(props: ChoiceProps<Item>) {
  const { id, label, disabled, kind, from, chosen, none, onChoose } = props;
  const choices = useMemo(() => withNone(from), [from]);
  const keyOf = (item: Item | null) => (item === null ? "none" : kind.keyOf(item));
  return (
    <ChoiceButton
      id={id}
      label={label}
      value={chosen === null ? none : kind.nameOf(chosen)}
      disabled={disabled}
      face={chosen === null ? none : kind.chip(chosen)}
    >
      {(close) => (
        <ChoiceList<Item | null>
          {...kind}
          label={label}
          from={choices}
          keyOf={keyOf}
          nameOf={(item) => (item === null ? none : kind.nameOf(item))}
          row={(item) => (item === null ? <span className="list-row-name">{none}</span> : kind.row(item))}
          isChosen={(item) => keyOf(item) === keyOf(chosen)}
          onPick={(item) => {
            onChoose(item);
            close();
          }}
        />
      )}
    </ChoiceButton>
  );
}

function withNone<Item>(from: ChoiceSource<Item>): ChoiceSource<Item | null> {
  const none: ChoiceGroup<Item | null> = { key: "none", title: null, items: [null] };
  if (typeof from !== "function") return [none, ...from];
  return async (words) => (words ? from(words) : [none, ...(await from(words))]);
}

interface ChoicesFieldProps<Item> extends FieldProps<Item> {
  chosen: readonly Item[];
  /** What the button says that opens the list. */
  add: string;
  most: number;
  onChange: (chosen: readonly Item[]) => void;
}

export function ChoicesField<Item>(props: ChoicesFieldProps<Item>) {
  const { label, hint, disabled, kind, from, chosen, add, most, onChange } = props;
  const id = useId();
  const isChosen = (item: Item) => chosen.some((one) => kind.keyOf(one) === kind.keyOf(item));
  const remove = (item: Item) => onChange(chosen.filter((one) => kind.keyOf(one) !== kind.keyOf(item)));
  return (
    <FormField id={id} label={label} hint={hint}>
      <ChosenChips label={label} kind={kind} chosen={chosen} onRemove={remove} />
      <ChoiceButton id={id} label={label} face={add} disabled={disabled}>
        {() => (
          <ChoiceList
            {...kind}
            label={label}
            from={from}
            multiple
            isChosen={isChosen}
            isDisabled={(item) => chosen.length >= most && !isChosen(item)}
            onPick={(item) => (isChosen(item) ? remove(item) : onChange([...chosen, item]))}
          />
        )}
      </ChoiceButton>
    </FormField>
  );
}

interface ChoiceButtonProps {
  id?: string;
  label: string;
  /** What is chosen now, for those who listen. */
  value?: string;
  face: ReactNode;
  disabled?: boolean;
  children: (close: () => void) => ReactNode;
}

/** Looks like a field with a list behind it, and opens it right below where the window has room. */
export function ChoiceButton({ id, label, value, face, disabled, children }: ChoiceButtonProps) {
  const [place, setPlace] = useState<DOMRect | null>(null);
  const close = () => setPlace(null);
  return (
    <>
      <button
        type="button"
        id={id}
        className="input choice-field"
        aria-label={value ? `${label}: ${value}` : label}
        aria-haspopup="dialog"
        aria-expanded={place !== null}
        disabled={disabled}
        onClick={(event) => setPlace(event.currentTarget.getBoundingClientRect())}
      >
        <span className="choice-field-value">{face}</span>
        <ChevronDown size={16} aria-hidden />
      </button>
      {place && (
        <ModalDialog title={label} {...below(place)} onClose={close}>
          {children(close)}
        </ModalDialog>
      )}
    </>
  );
}

const NARROWEST = 320;

/** A dialog stands before its point and a little higher than it. */
function below({ left, right, bottom, width: own }: DOMRect) {
  const width = Math.max(own, NARROWEST);
  const end = width + 12;
  return { width, near: { x: isRightToLeft() ? right - end : left + end, y: bottom + 28 } };
}
