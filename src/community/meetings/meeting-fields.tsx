/** The fields in which a meeting is planned, or changed later. */
import { useCallback, useId } from "react";
import {
  MEETING_REPEATS,
  type MeetingRecord,
  type MeetingRepeat,
} from "../../../contract/communities/meeting-records";
import { communityVoiceChannels } from "../../application/lists/conversation-lists";
import { describeRecurrence } from "../../application/meetings/meeting-texts";
import {
  shallowEqual,
  useAppState,
  useEngine,
  useServerFeature,
} from "../../application/state/engine-context";
import { FormField, TextField } from "../../application/ui/forms/forms";
import { SelectField } from "../../application/ui/forms/select-field";
import { TextArea } from "../../application/ui/forms/text-area";
import { ChoiceList } from "../../application/ui/lists/choice-list";
import { ChosenChips } from "../../application/ui/lists/chosen-chips";
import { stringHash } from "../../application/ui/pictures/avatar";
import { fetchCommunityMembers } from "../members/members-api";
import { PERSON, type Person, peopleGroup } from "../pickers/person-choice";
import { type Invited, type MeetingDraft, startOf } from "./meeting-draft";
import "./meeting-fields.css";

/** In whole minutes. */
const MEETING_LENGTHS = [15, 30, 45, 60, 90] as const;

/**
 * The fields keep no copy of the draft: each change is handed up as a partial draft, and the new
 * value comes back through the props.
 */
interface FieldsProps {
  orgId: string;
  draft: MeetingDraft;
  change: (changes: Partial<MeetingDraft>) => void;
  /** The one that is changed. */
  meeting?: MeetingRecord;
}

interface RoomChoice {
  id: string;
  name: string | null;
}

/** The rooms that the user is in, and the one in which the meeting is anyway. */
export function useRooms(orgId: string, meeting?: MeetingRecord): readonly RoomChoice[] {
  // The lists are compared entry by entry, so a new array with the same rooms doesn't count as a
  // change.
  const joined = useAppState((state) => communityVoiceChannels(state, orgId), shallowEqual);
  const room = meeting?.room;
  // A meeting can be in a room that the user hasn't joined. It is put first, because otherwise the
  // select would hold a value that none of its options has.
  return !room || joined.some(({ id }) => id === room.id) ? joined : [room, ...joined];
}

/**
 * The select works with strings, so "" stands for no room and is turned back into null on the way
 * out. The entry for "none" is offered only while no room is chosen: once one is picked, it can be
 * swapped but not cleared.
 */
export function RoomField({ orgId, draft, change, meeting }: FieldsProps) {
  const rooms = useRooms(orgId, meeting);
  const none = {
    value: "",
    label: rooms.length > 0 ? "Pick a voice room" : "No voice rooms: make one in Channels",
  };
  const options = rooms.map(({ id, name }) => ({ value: id, label: `#${name ?? "room"}` }));
  return (
    <SelectField
      label="Voice room"
      value={draft.roomId ?? ""}
      options={draft.roomId === null ? [none, ...options] : options}
      onValue={(id) => change({ roomId: id || null })}
    />
  );
}

interface WhatAndWhenProps extends FieldsProps {
  timeZone: string;
}

export function WhatAndWhenFields({ orgId, draft, change, meeting, timeZone }: WhatAndWhenProps) {
  const { title, date, time, minutes, notes, invited } = draft;
  const mayRepeat = useServerFeature("event-repeat");
  // A meeting may have a length that isn't offered, and it must still show: 120 minutes gives 15,
  // 30, 45, 60, 90, 120. The Set drops the double when the length is a usual one. The comparison
  // is needed because a plain sort goes by text and would put 120 before 15.
  const lengths = [...new Set([...MEETING_LENGTHS, minutes])].sort((one, other) => one - other);
  return (
    <>
      <TextField
        label="Title"
        dir="auto"
        maxLength={120}
        placeholder="e.g. Weekly sync"
        first
        value={title}
        onValue={(text) => change({ title: text })}
      />
      <div className="meeting-fields-when">
        <TextField label="Date" type="date" value={date} onValue={(text) => change({ date: text })} />
        <TextField label="Time" type="time" value={time} onValue={(text) => change({ time: text })} />
        <SelectField
          label="Length"
          value={minutes}
          options={lengths.map((length) => ({ value: length, label: `${length} min` }))}
          onValue={(length) => change({ minutes: length })}
        />
        <p className="field-hint">Times are in {timeZone}.</p>
      </div>
      {mayRepeat && <RepeatField draft={draft} change={change} meeting={meeting} timeZone={timeZone} />}
      <TextArea
        label="Notes (optional)"
        rows={2}
        maxLength={2000}
        value={notes}
        onValue={(text) => change({ notes: text })}
      />
      <InviteField orgId={orgId} invited={invited} onChange={(next) => change({ invited: next })} />
    </>
  );
}

/**
 * Each choice is described by the day it would fall on, so the texts change with the draft's date.
 * An unknown repeat gets an entry of its own that is disabled: it stays chosen until the user
 * picks another, and can't be picked again after that.
 */
function RepeatField({ draft, change, meeting, timeZone }: Omit<WhatAndWhenProps, "orgId">) {
  const id = useId();
  // While the date or time is empty or impossible there is no start, and the present moment keeps
  // the descriptions readable.
  const start = startOf(draft, timeZone, meeting) ?? Date.now();
  // A series that stays in its turn is told by its first day.
  const told = start === meeting?.startsAt ? (meeting.firstStartsAt ?? start) : start;
  return (
    <FormField id={id} label="Repeats">
      <select
        id={id}
        className="select"
        value={draft.repeat}
        onChange={(event) => change({ repeat: event.target.value as MeetingRepeat })}
      >
        {draft.repeat === "unknown" && (
          <option value="unknown" disabled>
            As set in a newer app
          </option>
        )}
        {MEETING_REPEATS.map((repeat) => (
          <option key={repeat} value={repeat}>
            {describeRecurrence(repeat, told, timeZone)}
          </option>
        ))}
      </select>
    </FormField>
  );
}

/** What is still to be filled in or mended. */
export function Problems({ problems }: { problems: readonly string[] }) {
  // Without this an empty list would stay on the page.
  if (problems.length === 0) return null;
  return (
    <ul className="meeting-fields-problems">
      {problems.map((problem) => (
        <li key={problem}>{problem}</li>
      ))}
    </ul>
  );
}

/**
 * In characters. Shorter searches aren't sent to the server, and the list then says nothing
 * instead of "No one matches."
 */
const SHORTEST_SEARCH = 2;
const MOST_FOUND = 6;

interface InviteFieldProps {
  orgId: string;
  invited: readonly Invited[];
  onChange: (invited: readonly Invited[]) => void;
}

/**
 * The draft keeps just an id and a name for each invited person. What the chips need beyond that
 * is filled in here, and is never written back.
 */
function InviteField({ orgId, invited, onChange }: InviteFieldProps) {
  const engine = useEngine();
  const users = useAppState((state) => state.users);
  // Keeps the same function until the engine or the community changes, so a render after each
  // typed letter doesn't hand ChoiceList a new source.
  const find = useCallback(
    async (words: string) =>
      peopleGroup(words.length < SHORTEST_SEARCH ? [] : await fetchCommunityMembers(engine, orgId, words)),
    [engine, orgId],
  );
  const chosen = invited.map(({ id, name }): Person => {
    // The order matters. The colour and the empty username are for somebody the state doesn't
    // know, a known user's own values replace them, and the id and name of the invitation come
    // last and win.
    return { avatarColor: stringHash(id), username: "", ...users[id], id, displayName: name };
  });
  return (
    <fieldset className="field" aria-label="Invite">
      <span className="field-label">Invite</span>
      <ChosenChips
        label="Invited"
        kind={PERSON}
        chosen={chosen}
        onRemove={({ id }) => onChange(invited.filter((person) => person.id !== id))}
      />
      <ChoiceList
        {...PERSON}
        label="Members"
        searchLabel="Find someone to invite"
        placeholder="Add people (they must be able to open the room)"
        empty={(words) => (words.length < SHORTEST_SEARCH ? null : "No one matches.")}
        from={find}
        start={NOBODY}
        most={MOST_FOUND}
        clears
        isOffered={({ id }) => !invited.some((person) => person.id === id)}
        onPick={({ id, displayName }) => onChange([...invited, { id, name: displayName }])}
      />
    </fieldset>
  );
}

/**
 * Declared below its use, which works because InviteField reads it when it renders, after the
 * whole module has run. One shared value also stays the same from render to render.
 */
const NOBODY = peopleGroup([]);
