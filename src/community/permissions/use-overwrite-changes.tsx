/**
 * Changing who may do what in a category or a channel. Each change is laid over the newest rules. Whoever would open
 * something to others, or take from themselves, is asked first.
 */
import { useState } from "react";
import { memberOfSubject, memberSubject } from "../../../contract/communities/rule-subjects";
import type { Conversation } from "../../../contract/conversations/conversation-records";
import { onceMoreIfStale } from "../../application/api/stale-list";
import { describeWith } from "../../application/readable-error";
import { useAppState, useEngine } from "../../application/state/engine-context";
import { useAction } from "../../application/ui/data/action";
import { useOwnDialog } from "../../application/ui/dialogs/own-dialog";
import { type Question, QuestionDialog } from "../../application/ui/dialogs/question";
import { pluralize } from "../../i18n/pluralize";
import { updateChannel } from "../channels/channels-api";
import { removeFromConversation } from "../channels/groups-api";
import { OpenChannelDialog } from "../channels/open-channel-dialog";
import { useIsLeader } from "./access";
import {
  channelViewOverrideFor,
  everyoneViewOverride,
  isChannelPrivate,
  keepsAnybodyOut,
  type OverwriteChange,
  opensPlace,
  takesFrom,
  withoutRules,
} from "./overwrites";
import {
  fetchOverwrites,
  type Override,
  type OverwritesAnswer,
  type OverwriteTarget,
  saveOverwrite,
} from "./overwrites-api";

const describe = describeWith("Couldn't change the permissions.");

const OWN_LOSS: Question = {
  title: "Take this from yourself?",
  text: "Unless a role of yours allows it, you lose it here, and only somebody else can give it back.",
  confirm: "Take it from me",
  danger: true,
};

/**
 * The title is left out because it needs the name of the place; syncWithCategory adds it when it
 * asks.
 */
const SYNC = { text: "The rules of its own are gone then.", confirm: "Sync", danger: true };

/**
 * `loaded` is only the first answer; after that the hook keeps what each save brings back. Whoever
 * uses it has to render `ui`, or the questions never appear and the changes that wait for them
 * never run.
 */
export function useOverwriteChanges(orgId: string, target: OverwriteTarget, loaded: OverwritesAnswer) {
  const engine = useEngine();
  const { answer, save, busy, error, run } = useSavedOverwrites(orgId, target, loaded);
  const { overwrites } = answer;
  // Undefined for a category and for a channel that the state doesn't hold. Both flags below are
  // false then, so setPrivate only touches the rules.
  const channel = useChannel(orgId, target);
  // People are added to such a channel one by one, whatever its rules say of everyone.
  const isForAdded = channel?.kind === "PRIVATE";
  // Also by its category.
  const isClosed = channel?.closed === true;
  const holdsClosed = useHoldsClosed(orgId, target);
  const { ask, askToOpen, ui } = useQuestions();
  const name = useTargetName(orgId, target);
  const own = memberSubject(engine.device.userId);
  const isLeader = useIsLeader(orgId);

  /** Nobody can give themselves what they have lost. */
  const careful = (changed: Override | null, step: () => Promise<unknown>) => {
    // A leader is never asked this. For the others, the question comes up only if the change takes
    // something from their own member subject.
    if (isLeader || !takesFrom(overwrites, own, changed)) void run(step);
    else ask(OWN_LOSS, () => void run(step));
  };
  const write = (change: OverwriteChange) => {
    // Worked out from the rules on screen only to decide what to ask. What is written comes from
    // save, which applies `change` again to the newest rules.
    const changed = change(overwrites);
    // Kept as a function so that two questions can follow each other: first whether to open the
    // place, then, through careful, whether to take something from oneself.
    const start = () => careful(changed, () => save(change));
    // A closed channel counts here only if people aren't added to it one by one, as its rules
    // alone would not open it. A category counts as soon as one channel in it is closed.
    if (opensPlace(overwrites, changed, (isClosed && !isForAdded) || holdsClosed)) askToOpen(name, start);
    else start();
  };

  const setPrivate = (isPrivate: boolean) => {
    const step = async () => {
      // Rules alone don't open such a channel, so its kind and its closed flag are changed first.
      // If that fails, the step ends here and the rules stay as they were.
      if (!isPrivate && (isForAdded || isClosed)) {
        // Spreading false adds nothing, so only what stands in the way is sent. A PRIVATE channel
        // that isn't closed sends just the kind PUBLIC.
        const opening = {
          ...(isForAdded && { kind: "PUBLIC" as const }),
          ...(isClosed && { closed: false as const }),
        };
        await updateChannel(engine, target.id, opening);
      }
      // Compared with the newest rules, not with those on screen: if they already are as wanted,
      // null means that nothing is written.
      await save((newest) =>
        isPrivate === isChannelPrivate(newest) ? null : everyoneViewOverride(newest, isPrivate),
      );
    };
    // Making a place private starts at once; opening it waits for the answer.
    if (isPrivate) void run(step);
    else askToOpen(name, () => void run(step));
  };
  const shutOut = (subject: string) => {
    // Used twice: on the rules on screen, to see whether the user loses something, and inside save
    // on the newest ones.
    const change: OverwriteChange = (newest) => channelViewOverrideFor(newest, subject, false);
    careful(change(overwrites), async () => {
      const userId = memberOfSubject(subject);
      // First: whoever takes themselves out can't ask for the rules any more.
      await save(change);
      // Whoever is in a channel for people who are added reads on, whatever the rules say.
      if (isForAdded && userId !== null) await removeFromConversation(engine, target.id, userId);
    });
  };
  /** What can be taken back is taken back, and the first failure is told. */
  const sync = async () => {
    // Collected instead of thrown at once, so that one refused subject doesn't keep the rest from
    // being taken back.
    const failures: unknown[] = [];
    // The user's own comes last: it may be what lets them take back the others.
    const seen = overwrites.toSorted(
      (one, other) => Number(one.subject === own) - Number(other.subject === own),
    );
    // One after another, because each save reads the current rev and may change it; side by side
    // they would make each other stale. Subjects that got rules after the click aren't visited.
    for (const rules of seen) {
      await save((newest) => withoutRules(newest, rules)).catch((failure) => failures.push(failure));
    }
    // Thrown only after the loop, so that run can show it although other rules may be gone
    // already.
    if (failures.length > 0) throw failures[0];
  };
  const syncWithCategory = () => {
    // An empty override for the user stands in for the whole sync, just to find out whether they
    // would lose something of their own.
    const start = () => careful({ subject: own, allow: [], deny: [] }, sync);
    // If the rules keep somebody out, syncing opens the place, so that question takes the place of
    // the plain one about syncing.
    if (keepsAnybodyOut(overwrites)) askToOpen(name, start);
    else ask({ ...SYNC, title: `Sync ${name} with its category?` }, start);
  };
  return { answer, busy, error, isForAdded, isClosed, write, setPrivate, shutOut, syncWithCategory, ui };
}

function useSavedOverwrites(orgId: string, target: OverwriteTarget, loaded: OverwritesAnswer) {
  const engine = useEngine();
  const action = useAction(describe);
  const [answer, setAnswer] = useState(loaded);
  const save = async (change: OverwriteChange) => {
    // Reading, changing and writing stand in one callback, so a repeat starts from freshly read
    // rules and their rev. That is why a change is a function of the rules and not a finished
    // override.
    const saved = await onceMoreIfStale(async () => {
      const current = await fetchOverwrites(engine, target);
      const override = change(current.overwrites);
      // Without an override there is nothing to write, and the answer just read is passed on. The
      // screen still catches up with it.
      return override ? saveOverwrite(engine, orgId, target, override, current.rev) : current;
    });
    setAnswer(saved);
    if (saved.removed > 0)
      engine.notice("info", `${pluralize(saved.removed, "person", "people")} lost access.`);
  };
  return { answer, save, ...action };
}

function useChannel(orgId: string, { type, id }: OverwriteTarget): Conversation | undefined {
  return useAppState(({ conversations, communities }) => {
    if (type !== "channel") return undefined;
    // The conversations of the user come first; the community's own list also covers channels that
    // aren't among them.
    return conversations[id] ?? communities[orgId]?.channels.find((other) => other.id === id);
  });
}

/** Whether something in a category isn't for everybody. */
function useHoldsClosed(orgId: string, { type, id }: OverwriteTarget): boolean {
  return useAppState(({ communities }) => {
    const { channels = [] } = communities[orgId] ?? {};
    // Always false for a channel, whose own closed flag is looked at separately.
    return type === "category" && channels.some(({ categoryId, closed }) => closed && categoryId === id);
  });
}

function useTargetName(orgId: string, { type, id }: OverwriteTarget): string {
  return useAppState(({ conversations, communities }) => {
    const { channels = [], categories = [] } = communities[orgId] ?? {};
    // The fallback words keep the questions readable when the name isn't known; a channel becomes
    // "#channel" then.
    if (type === "category") return categories.find((one) => one.id === id)?.name ?? "the category";
    return `#${(conversations[id] ?? channels.find((one) => one.id === id))?.name ?? "channel"}`;
  });
}

function useQuestions() {
  const { show, ui } = useOwnDialog();
  const ask = (question: Question, act: () => void) =>
    show((close) => <QuestionDialog {...question} onAgree={act} onClose={close} />);
  const askToOpen = (name: string, act: () => void) =>
    show((close) => (
      <OpenChannelDialog
        name={name}
        onClose={close}
        onConfirm={() => {
          // Closed before acting, because `act` may show the next question, and closing afterwards
          // could take that one away.
          close();
          act();
        }}
      />
    ));
  return { ask, askToOpen, ui };
}
