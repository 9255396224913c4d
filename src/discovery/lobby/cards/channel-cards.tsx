/** The ways from the front page into the community's channels. */
import { BookText } from "lucide-react";
import type { LobbyView } from "../../../../contract/communities/lobby-records";
import { useAppState, useEngine } from "../../../application/state/engine-context";
import { isTakingPart } from "../../../calls/call-state";
import { isCallSupported } from "../../../calls/call-support";
import { startCall } from "../../../calls/start-call";
import { ChannelKindIcon } from "../../../community/channels/channel-kinds";
import { formatTimeAgo, inText } from "../../../i18n/dates";
import { pluralize } from "../../../i18n/pluralize";
import { PersonAvatar } from "../../../people/person-summary";
import { openLobbyChannel } from "../lobby-channels";
import { useLobby } from "../lobby-context";
import "./channel-cards.css";

export function MainChannels() {
  const engine = useEngine();
  const { view } = useLobby();
  return (
    <div className="channel-cards-grid">
      {view.mainChannels.map(({ id, name, lastActiveAt, ...kind }) => (
        <button
          key={id}
          type="button"
          className="channel-cards-channel"
          onClick={() => void openLobbyChannel(engine, id)}
        >
          <ChannelKindIcon {...kind} size={18} />
          <span className="two-lines">
            <strong dir="auto">{name ?? "channel"}</strong>
            <small>
              {lastActiveAt === null ? "Quiet so far" : `Active ${inText(formatTimeAgo(lastActiveAt))}`}
            </small>
          </span>
        </button>
      ))}
    </div>
  );
}

type Room = LobbyView["liveNow"][number];

export function LiveRooms() {
  const { view } = useLobby();
  return (
    <ul className="channel-cards-rooms">
      {view.liveNow.map((room) => (
        <LiveRoom key={room.callId} room={room} />
      ))}
    </ul>
  );
}

function LiveRoom({ room }: { room: Room }) {
  const { name, participantCount, participants, startedAt } = room;
  return (
    <li>
      <span className="tag live">Live</span>
      <span className="two-lines">
        <strong dir="auto">{name ?? "Voice room"}</strong>
        <small>
          {pluralize(participantCount, "person", "people")} · since {inText(formatTimeAgo(startedAt))}
        </small>
      </span>
      <span className="channel-cards-faces" aria-hidden>
        {participants.slice(0, 5).map((person) => (
          <PersonAvatar key={person.id} person={person} size={24} />
        ))}
      </span>
      <JoinButton {...room} />
    </li>
  );
}

function JoinButton({ channelId, name }: Room) {
  const engine = useEngine();
  const canCall = useAppState(({ server }) => server?.calling ?? false) && isCallSupported();
  const isBusy = useAppState(isTakingPart);
  const open = async () => {
    await openLobbyChannel(engine, channelId);
    const isJoined = engine.state.get().conversations[channelId]?.joined;
    if (canCall && isJoined) await startCall(engine, channelId, false);
  };
  const label = canCall ? "Join" : "Open";
  return (
    <button
      type="button"
      className="button secondary small"
      aria-label={`${label} ${name ?? "the voice room"}`}
      disabled={canCall && isBusy}
      onClick={() => void open()}
    >
      {label}
    </button>
  );
}

export function RulesLink() {
  const engine = useEngine();
  const { rules } = useLobby().view;
  return (
    rules && (
      <>
        <p>Read these before you post. They keep this place good for everyone.</p>
        <button
          type="button"
          className="button secondary small"
          onClick={() => void openLobbyChannel(engine, rules.channelId)}
        >
          <BookText size={14} aria-hidden />
          Read the rules
        </button>
      </>
    )
  );
}
