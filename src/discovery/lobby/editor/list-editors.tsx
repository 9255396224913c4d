/** The lists of a front page: buttons, main channels and questions. The owner of each list keeps it. */
import { LOBBY_LIMITS } from "../../../../contract/communities/lobby-records";
import { AddButton } from "../../../application/ui/forms/add-button";
import { RemoveButton } from "../../../application/ui/forms/remove-button";
import { MoveButtons } from "../../../application/ui/lists/move-buttons";
import { moveListItem } from "../../../application/ui/lists/moving";
import { useRowKeys } from "../../../application/ui/settings/row-keys";
import { type FaqRow, type LobbyButton, newFaqRow, newLobbyButton } from "../lobby-draft";
import type { LobbyChannel } from "../lobby-view";
import "../../../application/ui/forms/text-area.css";
import "./list-editors.css";

interface LobbyRowToolsProps<Row> {
  rows: readonly Row[];
  index: number;
  /** What the row is called in the names of its buttons. */
  label: string;
  onChange: (rows: Row[]) => void;
}

/**
 * Works for any kind of row, because it only moves and removes by place. It changes nothing in the
 * given list: `onChange` gets a new one, and the owner has to pass that back in for the change to
 * show. Removing place 1 from a, b, c hands over a, c; moving place 2 by an offset of -1 asks for
 * a move from 2 to 1.
 */
function LobbyRowTools<Row>({ rows, index, label, onChange }: LobbyRowToolsProps<Row>) {
  return (
    <span className="list-editors-tools">
      <MoveButtons
        names={[`Move ${label} up`, `Move ${label} down`]}
        place={index}
        count={rows.length}
        onMove={(offset) => onChange(moveListItem(rows, index, index + offset))}
      />
      <RemoveButton label={`Remove ${label}`} onClick={() => onChange(rows.toSpliced(index, 1))} />
    </span>
  );
}

/**
 * A channel that is in the list but has no name is called "#channel".
 */
const channelName = ({ name }: LobbyChannel) => `#${name ?? "channel"}`;
/**
 * Stands for a picked channel that isn't among those given to the editor. Its id is kept, so
 * saving the page doesn't quietly drop it.
 */
const HIDDEN_CHANNEL = "#a channel you can't see";

interface LobbyMainChannelsPickerProps {
  ids: readonly string[];
  onChange: (ids: string[]) => void;
  channels: readonly LobbyChannel[];
}

/**
 * The order of the ids is the order of the list. A picked channel is added at the end: a, b and
 * then c gives a, b, c. The select's value is fixed at "", so it falls back to its prompt after
 * each pick, and it goes away once the limit is reached or no channel is left.
 */
export function LobbyMainChannelsPicker({ ids, onChange, channels }: LobbyMainChannelsPickerProps) {
  // Channels that are already picked aren't offered again. This keeps the ids unique, which the
  // rows need because the ids are their keys.
  const left = channels.filter(({ id }) => !ids.includes(id));
  // Names a picked id for its row and for the labels of its buttons. An id that isn't found and a
  // channel without a name both get the text for a hidden channel, and the row can still be moved
  // or removed.
  const nameOf = (wanted: string) => {
    const name = channels.find(({ id }) => id === wanted)?.name;
    return name ? `#${name}` : HIDDEN_CHANNEL;
  };
  return (
    <div className="list-editors">
      {ids.length === 0 && (
        <p className="faint">
          None picked: the lobby shows this week's busiest channels each person can see.
        </p>
      )}
      <ol>
        {ids.map((id, index) => (
          <li key={id} className="list-editors-row">
            <span className="list-editors-number">{index + 1}</span>
            <span className="list-editors-name" dir="auto">
              {nameOf(id)}
            </span>
            <LobbyRowTools rows={ids} index={index} label={nameOf(id)} onChange={onChange} />
          </li>
        ))}
      </ol>
      {ids.length < LOBBY_LIMITS.mainChannels && left.length > 0 && (
        <select
          className="select"
          aria-label="Add a main channel"
          value=""
          onChange={(event) => onChange([...ids, event.target.value])}
        >
          <option value="" disabled>
            Add a channel…
          </option>
          {left.map((channel) => (
            <option key={channel.id} value={channel.id}>
              {channelName(channel)}
            </option>
          ))}
        </select>
      )}
    </div>
  );
}

interface LobbyFaqEditorProps {
  faq: readonly FaqRow[];
  onChange: (faq: FaqRow[]) => void;
}

/**
 * The row's id is its key, so a question keeps its fields and the focus while it is typed in or
 * moved. New questions go to the end, up to the limit; only the labels count by place, starting
 * from 1.
 */
export function LobbyFaqEditor({ faq, onChange }: LobbyFaqEditorProps) {
  return (
    <div className="list-editors">
      {faq.map((row, index) => {
        // Lays the typed part over the row and puts the result in a copy of the list. Typing
        // "Why?" as the second question replaces only `question` at place 1; its id and answer
        // stay.
        const change = (typed: Partial<FaqRow>) => onChange(faq.with(index, { ...row, ...typed }));
        return (
          <div key={row.id} className="list-editors-block">
            <input
              className="input"
              dir="auto"
              aria-label={`Question ${index + 1}`}
              placeholder="What do people ask?"
              maxLength={LOBBY_LIMITS.question}
              value={row.question}
              onChange={(event) => change({ question: event.target.value })}
            />
            <textarea
              className="input text-area"
              dir="auto"
              rows={2}
              aria-label={`Answer ${index + 1}`}
              placeholder="The answer"
              maxLength={LOBBY_LIMITS.answer}
              value={row.answer}
              onChange={(event) => change({ answer: event.target.value })}
            />
            <LobbyRowTools rows={faq} index={index} label={`question ${index + 1}`} onChange={onChange} />
          </div>
        );
      })}
      {faq.length < LOBBY_LIMITS.faq && (
        <AddButton label="Add question" onClick={() => onChange([...faq, newFaqRow()])} />
      )}
    </div>
  );
}

interface LobbyButtonsEditorProps {
  buttons: readonly LobbyButton[];
  onChange: (buttons: LobbyButton[]) => void;
  channels: readonly LobbyChannel[];
}

/**
 * Voice channels are left out here, so a caller may pass all the channels it has. The two
 * placeholders only suggest what the first button and the later ones could be for.
 */
export function LobbyButtonsEditor({ buttons, onChange, channels }: LobbyButtonsEditorProps) {
  // Each key press replaces the button's object, so the object can't be the key by itself. A key
  // made from the place would tie the fields to that place, and after a move the focus would be in
  // another button's field.
  const keys = useRowKeys(buttons);
  return (
    <div className="list-editors">
      {buttons.map((button, index) => (
        <div key={keys[index]} className="list-editors-block">
          <input
            className="input"
            dir="auto"
            aria-label={`Button ${index + 1} label`}
            placeholder={index === 0 ? "Say hi" : "Our site"}
            maxLength={LOBBY_LIMITS.buttonLabel}
            value={button.label}
            onChange={(event) => onChange(buttons.with(index, { ...button, label: event.target.value }))}
          />
          <ButtonTarget
            button={button}
            number={index + 1}
            onChange={(next) => onChange(buttons.with(index, next))}
            channels={channels.filter(({ voice }) => !voice)}
          />
          <LobbyRowTools rows={buttons} index={index} label={`button ${index + 1}`} onChange={onChange} />
        </div>
      ))}
      {buttons.length < LOBBY_LIMITS.buttons && (
        <AddButton label="Add a button" onClick={() => onChange([...buttons, newLobbyButton()])} />
      )}
    </div>
  );
}

/** No channel has such an id. */
const WEBSITE = "://";

interface ButtonTargetProps {
  button: LobbyButton;
  number: number;
  onChange: (button: LobbyButton) => void;
  channels: readonly LobbyChannel[];
}

/**
 * A button opens a channel, a website or nothing yet, and the select shows which from the two
 * fields. If its channel isn't among those given, an extra option with that id is added; without
 * it the select would have no option for its value and couldn't show that a channel is set.
 */
function ButtonTarget({ button, number, onChange, channels }: ButtonTargetProps) {
  const { url, channelId } = button;
  // Compared with null, not by truth: an address field that was emptied holds "", and must stay
  // open to be typed in again.
  const opensSite = !channelId && url !== null;
  const choose = (target: string) => {
    if (target === WEBSITE) onChange({ ...button, channelId: null, url: url ?? "https://" });
    else onChange({ ...button, channelId: target || null, url: null });
  };
  return (
    <>
      <select
        className="select"
        aria-label={`Button ${number} opens`}
        value={channelId ?? (opensSite ? WEBSITE : "")}
        onChange={(event) => choose(event.target.value)}
      >
        <option value="">Opens…</option>
        <option value={WEBSITE}>A website</option>
        {channelId && !channels.some(({ id }) => id === channelId) && (
          <option value={channelId}>{HIDDEN_CHANNEL}</option>
        )}
        {channels.map((channel) => (
          <option key={channel.id} value={channel.id}>
            {channelName(channel)}
          </option>
        ))}
      </select>
      {opensSite && (
        <input
          className="input"
          type="url"
          dir="ltr"
          aria-label={`Button ${number} link`}
          placeholder="https://"
          maxLength={LOBBY_LIMITS.url}
          value={url}
          onChange={(event) => onChange({ ...button, url: event.target.value })}
        />
      )}
    </>
  );
}
