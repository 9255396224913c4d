/** Over the people: what has just happened in the call, what keeps it from working, and what helps. */
import { CircleAlert, Info, type LucideIcon, MicOff, RotateCw, VideoOff, VolumeX } from "lucide-react";
import { useEffect } from "react";
import type { Engine } from "../../../application/engine/engine";
import { openDesktopSettings } from "../../../application/navigation/desktop-settings";
import { refusedDeviceText } from "../../../application/refused-device";
import { useAppState, useEngine } from "../../../application/state/engine-context";
import { keepUnchanged } from "../../../application/state/unchanged";
import { CALL_ERROR_TEXTS } from "../../call-errors";
import type { CallState } from "../../call-state";
import { dismissCallNotice } from "../../call-view";
import { startAudio, toggleCamera, toggleMicrophone } from "../../own-media";
import { shareShortfallText } from "../../share-availability";
import "./call-notices.css";

interface CallNotice {
  icon: LucideIcon;
  text: string;
  answer?: { label: string; act: (engine: Engine) => unknown };
  /** Only good to know, and true for as long as the call lasts: it steps back. */
  isQuiet?: boolean;
}

/** Soon it wouldn't be true any more: who stopped sharing shares again, who was muted has the word. */
const NEWS_MS = 10_000;

const DISMISS = { label: "Dismiss", act: dismissCallNotice };
const ALLOW = { label: "Desktop settings", act: () => openDesktopSettings("permissions") };

const DEVICES = [
  { name: "microphone", icon: MicOff, toggle: toggleMicrophone },
  { name: "camera", icon: VideoOff, toggle: toggleCamera },
] as const;

/** In the order in which they stand. */
const NOTICES: readonly ((call: CallState) => CallNotice | null | false)[] = [
  ({ notice }) => notice !== null && { icon: Info, text: notice, answer: DISMISS },
  ({ error }) => error !== null && { icon: CircleAlert, text: error, answer: DISMISS },
  ({ audioBlocked }) =>
    audioBlocked && {
      icon: VolumeX,
      text: "The call's sound is paused.",
      answer: { label: "Turn on sound", act: startAudio },
    },
  ({ peerReconnecting, title }) =>
    peerReconnecting && {
      icon: RotateCw,
      text: `${title}'s connection dropped. Waiting for them to reconnect…`,
    },
  ({ devices }) => {
    const refused = DEVICES.filter(({ name }) => devices[name] === "denied");
    const [first] = refused;
    return (
      first !== undefined && {
        icon: first.icon,
        // Nobody can change what is allowed while a call goes on.
        text: `${refusedDeviceText(refused.map(({ name }) => name).join(" and "))} That works once you've hung up.`,
        answer: ALLOW,
      }
    );
  },
  ...DEVICES.map(({ name, icon, toggle }) => ({ devices: { [name]: issue } }: CallState) => {
    if (issue === null || issue === "denied") return null;
    return { icon, text: CALL_ERROR_TEXTS.device(name, issue), answer: { label: "Try again", act: toggle } };
  }),
  ({ path }) =>
    Boolean(path?.startsWith("tcp")) && {
      icon: Info,
      text: "Connected over TCP: this network may block UDP, so the call can lag.",
      isQuiet: true,
    },
  ({ shareStats }) => {
    const text = shareStats && shareShortfallText(shareStats);
    return text !== null && { icon: Info, text, isQuiet: true };
  },
];

export function callNotices(call: CallState): CallNotice[] {
  if (call.phase === "ended") {
    // Why it couldn't begin stands under the title already.
    const isRefused = call.endReason === "error" && call.devices.microphone === "denied";
    return isRefused ? [{ icon: MicOff, text: "Once it's allowed, call again.", answer: ALLOW }] : [];
  }
  return NOTICES.map((read) => read(call)).filter((notice) => notice !== null && notice !== false);
}

const sameNotices = (one: CallNotice[], other: CallNotice[]) => keepUnchanged(one, other) === one;

export function CallNotices() {
  const engine = useEngine();
  const notices = useAppState(({ call }) => callNotices(call), sameNotices);
  const news = useAppState(({ call }) => `${call.notice ?? ""}${call.error ?? ""}`);
  useEffect(() => {
    if (!news) return;
    const timer = setTimeout(() => dismissCallNotice(engine), NEWS_MS);
    return () => clearTimeout(timer);
  }, [engine, news]);
  return (
    <ul className="call-notices" aria-live="polite">
      {notices.map(({ icon: Icon, text, answer, isQuiet }) => (
        <li key={text} className={isQuiet ? "call-notices-item quiet" : "call-notices-item"}>
          <Icon size={16} aria-hidden />
          <span>{text}</span>
          {answer && (
            <button type="button" className="button secondary small" onClick={() => void answer.act(engine)}>
              {answer.label}
            </button>
          )}
        </li>
      ))}
    </ul>
  );
}
