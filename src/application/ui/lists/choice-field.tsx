/** Fields for a choice from a long list, which opens over the page. */
import { ChevronDown } from "lucide-react";
import { type ReactNode, useId, useMemo, useState } from "react";
import { ModalDialog } from "../dialogs/dialog";
import { FormField } from "../forms/forms";
import { isRightToLeft } from "../viewport";
import type { ChoiceGroup, ChoiceSource, ChosenKind } from "./choice-kinds";
import { ChoiceList } from "./choice-list";
import "./choice-field.css";

interface ChoiceProps<Item> {
  id?: string;
  label: string;
  disabled?: boolean;
  kind: ChosenKind<Item>;
  from: ChoiceSource<Item>;
  chosen: Item | null;
  /** What it means to choose nothing. */
  none: string;
  onChoose: (item: Item | null) => void;
}

export function ChoiceField<Item>(choice: Omit<ChoiceProps<Item>, "id">) {
  const id = useId();
  return (
    <FormField id={id} label={choice.label}>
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
