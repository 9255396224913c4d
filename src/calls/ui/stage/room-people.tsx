/** Who is in a voice room, whose hand is up, and what a moderator can do with them. */
import { Ellipsis, Hand, MicOff, Users } from "lucide-react";
import { useAppState, useEngine } from "../../../application/state/engine-context";
import { keepUnchanged } from "../../../application/state/unchanged";
import { CountMark } from "../../../application/ui/count-mark";
import { type MenuGroup, offeredEntries } from "../../../application/ui/menus/menu";
import { MenuButton } from "../../../application/ui/menus/menu-button";
import { pluralize } from "../../../i18n/pluralize";
import type { CallParticipant } from "../../call-state";
import { moderateCall, raiseHand } from "../../voice-room";
import { CallParticipantAvatar } from "../call-avatar";
import { CallButton } from "./call-button";
import { orderParticipantsByHand } from "./people-order";
import { type StageModeration, useStageModeration } from "./stage-moderation";
import "./room-people.css";

interface RoomPeopleButtonProps {
  isOpen: boolean;
  onToggle: () => void;
  count: number;
}

export function RoomPeopleButton({ isOpen, onToggle, count }: RoomPeopleButtonProps) {
  const isEnded = useAppState(({ call }) => call.phase === "ended");
  return (
    <CallButton
      icon={Users}
      label={`People in the room (${count})`}
      title="People"
      pressed={isOpen}
      disabled={isEnded}
      onClick={onToggle}
    >
      <CountMark count={count} />
    </CallButton>
  );
}

export function RaiseHandButton() {
  const engine = useEngine();
  const isRaised = useAppState(({ call }) => call.hands.includes(engine.device.userId));
  const isConnected = useAppState(({ call }) => call.phase === "connected");
  return (
    <CallButton
      icon={Hand}
      label={isRaised ? "Lower your hand" : "Raise your hand"}
      className={isRaised ? "warning" : undefined}
      disabled={!isConnected}
      onClick={() => void raiseHand(engine, !isRaised)}
    />
  );
}

type People = readonly CallParticipant[];
const samePeople = (one: People, other: People) => keepUnchanged(one, other) === one;

export function RoomPeopleList() {
  const people = useAppState(({ call }) => orderParticipantsByHand(call), samePeople);
  const hands = useAppState(({ call }) => call.hands.length);
  const stage = useStageModeration();
  return (
    <aside className="room-people" aria-label="People in the room">
      <header className="room-people-head">
        <h2>People · {people.length}</h2>
        {hands > 0 && (
          <span className="room-people-hands">
            <Hand size={16} aria-hidden />
            {pluralize(hands, "hand raised", "hands raised")}
          </span>
        )}
      </header>
      {stage.isStage && (
        <p className="room-people-stage">
          {stage.canModerate ? "Stage · bring people up to speak" : "Stage · raise your hand to ask to speak"}
        </p>
      )}
      <ul>
        {people.map((person) => (
          <RoomPersonRow key={person.userId} person={person} stage={stage} />
        ))}
      </ul>
    </aside>
  );
}

function RoomPersonRow({ person, stage }: { person: CallParticipant; stage: StageModeration }) {
  const { userId, name, isLocal, micOn } = person;
  const isRaised = useAppState(({ call }) => call.hands.includes(userId));
  const entries = useModerationEntries(person, isRaised, stage);
  return (
    <li className="person-row room-people-person">
      <CallParticipantAvatar userId={userId} name={name} size={32} />
      <strong dir="auto">{isLocal ? "You" : name}</strong>
      {stage.isStage && stage.speakerIds.includes(userId) && <span className="tag">Speaker</span>}
      {isRaised && <Hand className="raised" size={16} role="img" aria-label="Hand raised" />}
      {!micOn && <MicOff size={16} role="img" aria-label="Muted" />}
      {offeredEntries(entries).length > 0 && (
        <MenuButton label={`Moderate ${name}`} entries={entries}>
          <Ellipsis size={18} aria-hidden />
        </MenuButton>
      )}
    </li>
  );
}

function useModerationEntries(
  { userId, isLocal }: CallParticipant,
  isRaised: boolean,
  stage: StageModeration,
): MenuGroup {
  const engine = useEngine();
  const canModerate = useAppState(({ call }) => call.canModerate);
  if (isLocal) return [];
  const moderate = (action: "mute" | "lower_hand" | "remove") => () =>
    void moderateCall(engine, userId, action);
  return [
    canModerate && [
      { label: "Mute microphone", onSelect: moderate("mute") },
      isRaised && { label: "Lower hand", onSelect: moderate("lower_hand") },
      { label: "Remove from call", danger: true, onSelect: moderate("remove") },
    ],
    "separator",
    stage.entriesFor(userId),
  ];
}
