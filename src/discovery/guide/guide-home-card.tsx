/** The guide of a community where its members begin. */
import { BookOpen, Check, Hash, X } from "lucide-react";
import { useCallback, useEffect, useState } from "react";
import { useAppState, useEngine } from "../../application/state/engine-context";
import { openLobbyChannel } from "../lobby/lobby-channels";
import {
  GUIDE_CHANGED,
  guideProgress,
  guideSignature,
  hideGuide,
  readGuideTicks,
  readHiddenGuides,
} from "./guide-ticks";
import "./guide-home-card.css";

/**
 * Combines two sources: the guide itself from the app's state, and what was ticked or hidden from
 * the device's store. Any of three things makes it draw nothing: an empty guide, a store that
 * hasn't been read yet, or a guide that was hidden.
 */
export function GuideHomeCard({ orgId }: { orgId: string }) {
  const engine = useEngine();
  const guide = useAppState(({ orgs }) => orgs.find(({ id }) => id === orgId)?.guide);
  const { done, hidden, readAgain } = useKeptGuide(orgId);
  // An empty welcome counts as none, so a guide with "" and two empty lists shows no card.
  const isEmpty = !guide || (!guide.welcome && guide.tasks.length === 0 && guide.resources.length === 0);
  // Waiting for `done` keeps a hidden guide from flashing up before the store is read. What is
  // hidden is one signature, not the community, so a guide with another signature shows again.
  if (isEmpty || !done || hidden === guideSignature(guide)) return null;
  const { welcome, tasks, resources } = guide;
  const [finished, all] = guideProgress(guide, done);
  // An item may have lost its channel or never had one; pressing it then does nothing.
  const open = (channelId: string | null) => {
    if (channelId) void openLobbyChannel(engine, channelId);
  };
  // The store must be written before it is read again, or the old value would come back and the
  // card would stay.
  const hide = async () => {
    await hideGuide(engine.store, orgId, guide);
    readAgain();
  };
  // Tasks and resources without an id use their place as the key. Such a task can't be found among
  // the ticks, so its row stays "Not done yet".
  return (
    <section className="card guide-home-card" aria-label="Community guide">
      <header>
        <BookOpen size={18} aria-hidden />
        <h2>Community guide</h2>
        <button
          type="button"
          className="icon-button"
          aria-label="Hide the guide for now"
          title="Hide the guide for now"
          onClick={() => void hide()}
        >
          <X size={16} aria-hidden />
        </button>
      </header>
      {welcome && <p dir="auto">{welcome}</p>}
      {tasks.length > 0 && (
        <>
          <h3>{`Get started · ${finished} of ${all}`}</h3>
          <ul>
            {tasks.map((task, place) => (
              <li key={task.id ?? place}>
                <TaskRow
                  title={task.title}
                  isDone={task.id !== undefined && done.includes(task.id)}
                  onOpen={() => open(task.channelId)}
                />
              </li>
            ))}
          </ul>
        </>
      )}
      {resources.length > 0 && (
        <>
          <h3>Resources</h3>
          <div className="guide-home-card-resources">
            {resources.map(({ id, title, channelId }, place) => (
              <button key={id ?? place} type="button" className="chip" onClick={() => open(channelId)}>
                <Hash size={14} aria-hidden />
                <span dir="auto">{title}</span>
              </button>
            ))}
          </div>
        </>
      )}
    </section>
  );
}

interface TaskRowProps {
  title: string;
  isDone: boolean;
  onOpen: () => void;
}

/**
 * The tick is drawn as a picture with a label, because the check mark itself is hidden from screen
 * readers. Pressing the row opens the channel and doesn't set the tick itself.
 */
function TaskRow({ title, isDone, onOpen }: TaskRowProps) {
  return (
    <button
      type="button"
      className={isDone ? "guide-home-card-task done" : "guide-home-card-task"}
      onClick={onOpen}
    >
      <span className="guide-home-card-tick" role="img" aria-label={isDone ? "Done" : "Not done yet"}>
        {isDone && <Check size={12} aria-hidden />}
      </span>
      <span dir="auto">{title}</span>
    </button>
  );
}

interface KeptGuide {
  /** Null until it is known. */
  done: readonly string[] | null;
  /**
   * The signature of the guide that was hidden, if one was.
   */
  hidden?: string;
}

/** What this device knows of the guide, also after a channel was opened. */
function useKeptGuide(orgId: string): KeptGuide & { readAgain: () => void } {
  const { store } = useEngine();
  // Kept together with the community it was read for, so that it can be told apart when `orgId`
  // changes.
  const [kept, setKept] = useState<KeptGuide & { orgId: string }>({ orgId, done: null });
  const readAgain = useCallback(async () => {
    // Both are read before either is set, so the card isn't drawn with the ticks known and the
    // hiding still unknown.
    const [ticks, hidden] = await Promise.all([readGuideTicks(store), readHiddenGuides(store)]);
    // No entry becomes an empty list, which means "known, nothing ticked". Null would keep the
    // card away.
    setKept({ orgId, done: ticks.get(orgId) ?? [], hidden: hidden.get(orgId) });
  }, [store, orgId]);
  // Reads once at the start and again at each GUIDE_CHANGED event on the window. Another `orgId`
  // or store gives a new `readAgain`, so the old listener is taken off and a new one reads for the
  // new community.
  useEffect(() => {
    const read = () => void readAgain();
    read();
    window.addEventListener(GUIDE_CHANGED, read);
    return () => window.removeEventListener(GUIDE_CHANGED, read);
  }, [readAgain]);
  // Right after a change of community the state still holds the previous one's ticks. They count
  // as unknown until the new ones are read.
  const known = kept.orgId === orgId ? kept : { done: null };
  return { ...known, readAgain: () => void readAgain() };
}
