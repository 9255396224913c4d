/*
 * Draws the rows of a guide's tasks or resources for editing, each with a title and a channel. It
 * keeps no rows of its own: typing, choosing, removing and adding each build a new array for
 * `onRows`, and the change shows once the caller passes that array back in `rows`.
 */
import { GUIDE_LIMITS } from "../../../contract/communities/guide-limits";
import { AddButton } from "../../application/ui/forms/add-button";
import { RemoveButton } from "../../application/ui/forms/remove-button";
import type { ChoiceGroup } from "../../application/ui/lists/choice-kinds";
import { useRowKeys } from "../../application/ui/settings/row-keys";
import type { ChannelRow } from "../../community/channels/channel-tree";
import { CHANNEL } from "../../community/pickers/channel-choice";
import { KeptChoice } from "../../community/pickers/kept-choice";
import type { GuideRow } from "./guide-rows";
import "./guide-rows-editor.css";

/**
 * The words for the field labels. The keys themselves serve in running text, as in "Add a task".
 */
const KINDS = { task: "Task", resource: "Resource" } as const;

interface GuideRowsProps {
  kind: keyof typeof KINDS;
  placeholder: string;
  rows: readonly GuideRow[];
  channels: readonly ChoiceGroup<ChannelRow>[];
  /**
   * Gets the whole new list, not only the row that changed.
   */
  onRows: (rows: readonly GuideRow[]) => void;
}

/** Each line leads to a channel. */
export function GuideRows({ kind, placeholder, rows, channels, onRows }: GuideRowsProps) {
  // A new row has no id yet, and its place shifts when a row above it is removed, so neither would
  // do as a key.
  const keys = useRowKeys(rows);
  return (
    <>
      {rows.map((row, place) => {
        // Places count from 0 and labels from 1, so the first task is "Task 1".
        const name = `${KINDS[kind]} ${place + 1}`;
        const removal = `Remove ${kind} ${place + 1}`;
        // `with` copies the array and leaves `rows` untouched. Spreading `row` first keeps its id
        // and its other fields, so typing a title doesn't lose the chosen channel.
        const change = (typed: Partial<GuideRow>) => onRows(rows.with(place, { ...row, ...typed }));
        return (
          <div key={keys[place]} className="guide-rows-editor-row">
            <input
              className="input"
              dir="auto"
              aria-label={name}
              placeholder={placeholder}
              maxLength={GUIDE_LIMITS.title}
              value={row.title}
              onChange={(event) => change({ title: event.target.value })}
            />
            <KeptChoice
              label={`${name} channel`}
              kind={CHANNEL}
              from={channels}
              id={row.channelId}
              none="Choose a channel"
              unseen="Another channel"
              onChoose={(channelId) => change({ channelId })}
            />
            <RemoveButton label={removal} onClick={() => onRows(rows.toSpliced(place, 1))} />
          </div>
        );
      })}
      {rows.length > 0 && (
        <p className="field-hint">{`A ${kind} is saved once it has a title and a channel.`}</p>
      )}
      {rows.length < GUIDE_LIMITS.items && (
        <AddButton
          label={`Add a ${kind}`}
          onClick={() => onRows([...rows, { title: "", channelId: null }])}
        />
      )}
    </>
  );
}
