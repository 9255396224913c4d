import { Choice } from "../../application/ui/lists/choice-field";
import type { ChoiceGroup, ChosenKind } from "../../application/ui/lists/choice-kinds";

interface KeptChoiceProps<Item> {
  label: string;
  kind: ChosenKind<Item>;
  from: readonly ChoiceGroup<Item>[];
  /** What is kept of the thing that was chosen. */
  id: string | null;
  none: string;
  /** Stands for what somebody else has chosen and the user doesn't see. It stays until they choose something else. */
  unseen: string;
  onChoose: (id: string | null) => void;
}

export function KeptChoice<Item>({ id, none, unseen, onChoose, ...choice }: KeptChoiceProps<Item>) {
  const { kind, from } = choice;
  const chosen = from.flatMap(({ items }) => items).find((item) => kind.keyOf(item) === id) ?? null;
  const isUnseen = id !== null && chosen === null;
  const choose = (item: Item | null) => {
    if (item || !isUnseen) onChoose(item && kind.keyOf(item));
  };
  return <Choice {...choice} chosen={chosen} none={isUnseen ? unseen : none} onChoose={choose} />;
}
