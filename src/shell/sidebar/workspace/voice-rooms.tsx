/** The voice rooms of a community, with who is in them, for a service without categories. */
import { Phone } from "lucide-react";
import { communityVoiceChannels } from "../../../application/lists/conversation-lists";
import { routePath } from "../../../application/navigation/routes";
import { shallowEqual, useAppState, useEngine } from "../../../application/state/engine-context";
import { isTakingPart } from "../../../calls/call-state";
import { isCallSupported } from "../../../calls/call-support";
import { startCall } from "../../../calls/start-call";
import { ConversationIcon } from "../../../community/channels/conversation-title";
import { PersonAvatar } from "../../../people/person-summary";
import { communityPart } from "../../lists/shown-conversations";
import { useShownRoute } from "../../shown-route";
import { CollapsibleSection } from "../collapsible-section";
import { useLiveCall } from "../live-call-badge";
import "./voice-rooms.css";

const SHOWN_PEOPLE = 5;

export function VoiceRoomsSection({ orgId }: { orgId: string }) {
  const ids = useAppState(
    (state) => communityVoiceChannels(communityPart(state, orgId), orgId).map(({ id }) => id),
    shallowEqual,
  );
  if (ids.length === 0) return null;
  return (
    <CollapsibleSection id="::voice-rooms" title="Voice rooms">
      <ul className="plain-list">
        {ids.map((id) => (
          <VoiceRoomRow key={id} id={id} />
        ))}
      </ul>
    </CollapsibleSection>
  );
}

function VoiceRoomRow({ id }: { id: string }) {
  const { conversationId } = useShownRoute();
  const name = useAppState(({ conversations }) => conversations[id]?.name) || "Voice room";
  const { people = [] } = useLiveCall(id) ?? {};
  return (
    <li className="voice-room">
      <a
        className="list-row"
        href={routePath({ section: "home", conversationId: id })}
        aria-current={conversationId === id ? "page" : undefined}
      >
        <ConversationIcon id={id} />
        <span className="two-lines">
          <span dir="auto">{name}</span>
          {people.length > 0 ? <PeopleHere ids={people} /> : <small>Nobody's here</small>}
        </span>
        {people.length > 0 && <Phone className="voice-room-live" size={14} aria-hidden />}
      </a>
      <JoinButton id={id} name={name} />
    </li>
  );
}

function PeopleHere({ ids }: { ids: readonly string[] }) {
  const people = useAppState(({ users }) => ids.slice(0, SHOWN_PEOPLE).map((id) => users[id]), shallowEqual);
  return (
    <small className="voice-room-people">
      {people.map((person, at) => (
        <PersonAvatar
          key={ids[at]}
          person={person ?? { id: ids[at] ?? "", displayName: "Someone", avatarColor: 0 }}
          size={18}
        />
      ))}
      <span role="img" aria-label={`${ids.length} in the room`}>
        {ids.length} here
      </span>
    </small>
  );
}

function JoinButton({ id, name }: { id: string; name: string }) {
  const engine = useEngine();
  const canCall = useAppState(({ server }) => server?.calling ?? false);
  const isBusy = useAppState(isTakingPart);
  if (!canCall || !isCallSupported()) return null;
  return (
    <button
      type="button"
      className="button secondary small"
      aria-label={`Join ${name}`}
      disabled={isBusy}
      onClick={() => void startCall(engine, id, false)}
    >
      Join
    </button>
  );
}
