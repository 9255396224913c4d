/** The people of a call, or the screen that one of them shares with the people beside it. */
import { Hand, MicOff, ShieldAlert, WifiOff } from "lucide-react";
import { type CSSProperties, useCallback, useLayoutEffect, useRef, useState } from "react";
import { shallowEqual, useAppState, useEngine } from "../../../application/state/engine-context";
import { attachVideo } from "../../call-view";
import { CallAvatar, CallParticipantAvatar } from "../call-avatar";
import { callTitle } from "../call-texts";
import { seatPeople } from "./people-order";
import { ShareViewer } from "./share-viewer";
import "./call-tiles.css";

const PEOPLE = "People in the call";

export function CallTiles() {
  const people = useAppState(({ call }) => call.participants.map(({ identity }) => identity), shallowEqual);
  const share = useAppState(({ call }) =>
    call.shares.find(({ key, isLocal }) => key === call.watching && !isLocal),
  );
  // A voice room is a place, in which one may well be alone.
  const isWaiting = useAppState(({ call }) => call.participants.length === 1 && !call.voiceRoom);
  const [isUpright, setUpright] = useState(false);
  if (share) {
    return (
      <div className={isUpright ? "call-tiles-share upright" : "call-tiles-share"}>
        <ShareViewer key={share.key} share={share} onShape={setUpright} />
        <PeopleStrip />
      </div>
    );
  }
  if (people.length === 0) return <CallAlone />;
  return (
    <ul className="call-tiles" aria-label={PEOPLE} style={gridOf(people.length + (isWaiting ? 1 : 0))}>
      {isWaiting && <ExpectedTile />}
      {people.map((identity) => (
        <CallTile key={identity} identity={identity} />
      ))}
    </ul>
  );
}

function PeopleStrip() {
  const strip = useRef<HTMLUListElement>(null);
  const [order, setOrder] = useState<readonly string[]>([]);
  const [seats, setSeats] = useState(Number.POSITIVE_INFINITY);
  const seated = useAppState(({ call }) => seatPeople(order, call.participants, seats), shallowEqual);
  if (!shallowEqual(order, seated)) setOrder(seated);
  const people = seated.length;
  // biome-ignore lint/correctness/useExhaustiveDependencies: the strip may stay as large as it was when somebody comes
  useLayoutEffect(() => {
    const list = strip.current;
    const frame = list?.parentElement;
    if (!list || !frame) return;
    const observer = new ResizeObserver(() => setSeats(countShown(list, frame)));
    observer.observe(frame);
    observer.observe(list);
    return () => observer.disconnect();
  }, [people]);
  return (
    <ul ref={strip} className="call-tiles-strip" aria-label={PEOPLE}>
      {seated.map((identity) => (
        <CallTile key={identity} identity={identity} isCompact />
      ))}
    </ul>
  );
}

/** How many of a list's entries can be seen whole before anybody scrolls. */
function countShown(list: HTMLElement, frame: HTMLElement): number {
  const { left, right, bottom } = list.getBoundingClientRect();
  const lowest = Math.min(bottom + frame.scrollTop, frame.getBoundingClientRect().bottom);
  return [...list.children].filter((tile) => {
    const box = tile.getBoundingClientRect();
    const isBeside = box.left + list.scrollLeft >= left && box.right + list.scrollLeft <= right;
    return isBeside && box.bottom + list.scrollTop + frame.scrollTop <= lowest;
  }).length;
}

/** Who is called, or has dropped out: a group stands for all of its people. */
function ExpectedTile() {
  const title = useAppState(({ call }) => callTitle(call));
  return (
    <li className="call-tile">
      <CallAvatar size={88} />
      <span className="call-tile-name">
        <span dir="auto">{title}</span>
      </span>
    </li>
  );
}

/** Nobody is there yet, or any more. */
function CallAlone() {
  const title = useAppState(({ call }) => (call.phase === "ended" ? null : callTitle(call)));
  return (
    <div className="call-tiles-alone">
      <CallAvatar />
      {title && <strong dir="auto">{title}</strong>}
    </div>
  );
}

/** As square as can be, so that everybody gets the largest picture. */
function gridOf(people: number): CSSProperties {
  const columns = Math.ceil(Math.sqrt(people));
  const narrowColumns = people > 2 ? 2 : 1;
  const grid = {
    "--columns": columns,
    "--rows": Math.ceil(people / columns),
    "--narrow-columns": narrowColumns,
    "--narrow-rows": Math.ceil(people / narrowColumns),
  };
  return grid as CSSProperties;
}

interface CallTileProps {
  identity: string;
  /** Beside a shared screen. */
  isCompact?: boolean;
}

/** Draws again only for its own person. */
function CallTile({ identity, isCompact = false }: CallTileProps) {
  const person = useAppState(({ call }) => call.participants.find((one) => one.identity === identity));
  const isRaised = useAppState(({ call }) => call.hands.includes(person?.userId ?? ""));
  const mediaEpoch = useAppState(({ call }) => call.mediaEpoch);
  if (!person) return null;
  const { userId, isLocal, speaking, micOn, cameraOn, connectionWeak, e2eeProblem, mirrored } = person;
  const name = isLocal ? "You" : person.name;
  const marks = [
    { isOn: isRaised, icon: Hand, text: "hand raised" },
    { isOn: !micOn, icon: MicOff, text: "muted" },
    { isOn: e2eeProblem, icon: ShieldAlert, text: "encryption problem" },
    { isOn: connectionWeak, icon: WifiOff, text: "weak connection" },
  ].filter(({ isOn }) => isOn);
  return (
    <li
      className={["call-tile", cameraOn && "video", speaking && "speaking"].filter(Boolean).join(" ")}
      aria-label={[name, ...marks.map(({ text }) => text)].join(", ")}
    >
      {/* It also fills the time until the camera's first picture is there. */}
      <CallParticipantAvatar userId={userId} name={person.name} size={isCompact ? 40 : undefined} />
      {cameraOn && <CameraPicture key={mediaEpoch} identity={identity} isMirrored={mirrored} />}
      <span className="call-tile-name">
        <span dir="auto">{name}</span>
        {marks.map(({ icon: Icon, text }) => (
          <Icon key={text} className={text === "hand raised" ? "raised" : undefined} size={16} aria-hidden />
        ))}
      </span>
    </li>
  );
}

function CameraPicture({ identity, isMirrored }: { identity: string; isMirrored: boolean }) {
  const engine = useEngine();
  const attach = useCallback(
    (element: HTMLVideoElement) => attachVideo(engine, identity, element),
    [engine, identity],
  );
  return <video ref={attach} className={isMirrored ? "mirrored" : undefined} autoPlay playsInline muted />;
}
