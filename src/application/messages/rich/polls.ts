/** Polls: making and reading one, voting, and counting. Who voted for what stands in the message's rich content. */
import type { PollDefinition } from "../../../../contract/messages/message-payload";
import { cleanLine } from "../../../../contract/text/cutting";
import type { RichContent } from "../rich-content";

export const POLL_LIMITS = { question: 300, option: 100, fewestOptions: 2, mostOptions: 10 } as const;
/**
 * Measured in UTF-16 units, of which 🍕 alone takes two.
 */
const LONGEST_EMOJI = 16;

/**
 * Votes refer to options by these ids, so an option whose id doesn't fit is dropped, not repaired.
 */
const OPTION_ID_PATTERN = /^[A-Za-z0-9_-]{1,16}$/;

export type PollOption = PollDefinition["options"][number];

/**
 * Received polls and those from buildPoll both pass through here. A missing question or fewer than
 * two usable options refuses the poll; a bad end time is just left out, and the poll then has no
 * end of its own.
 */
export function sanitizePoll(poll: PollDefinition): PollDefinition | null {
  const question = cleanLine(poll.question, POLL_LIMITS.question);
  const options = sanitizeOptions(poll.options);
  if (!question || options.length < POLL_LIMITS.fewestOptions) return null;
  const { endsAt, multi } = poll;
  const hasEnd = endsAt !== undefined && Number.isSafeInteger(endsAt) && endsAt > 0;
  return { question, options, multi, ...(hasEnd && { endsAt }) };
}

function sanitizeOptions(options: readonly PollOption[]): PollOption[] {
  const seen = new Set<string>();
  const kept: PollOption[] = [];
  for (const { id, text, emoji } of options) {
    if (!OPTION_ID_PATTERN.test(id) || seen.has(id)) continue;
    // Marked before the text is checked, so an option with a blank text still claims its id, and a
    // later one with that id is skipped.
    seen.add(id);
    const label = cleanLine(text, POLL_LIMITS.option);
    const symbol = pollOptionEmoji(emoji);
    if (label) kept.push({ id, text: label, ...(symbol && { emoji: symbol }) });
  }
  // Cut last, so that dropped options take none of the ten places.
  return kept.slice(0, POLL_LIMITS.mostOptions);
}

/**
 * Any letter or digit rules the symbol out, so "B" gives null and the option is shown without one.
 */
function pollOptionEmoji(emoji = ""): string | null {
  const symbol = emoji.trim();
  return symbol && symbol.length <= LONGEST_EMOJI && !/[\p{L}\p{N}]/u.test(symbol) ? symbol : null;
}

/** Null when the question or all but one answer are missing, or two answers are the same. */
export function buildPoll(
  question: string,
  answers: readonly string[],
  multi: boolean,
  endsAt?: number,
): PollDefinition | null {
  // Blank answers go before the ids are given out, which keeps the numbering without gaps.
  const texts = answers.map((answer) => cleanLine(answer, POLL_LIMITS.option)).filter(Boolean);
  // Compared without regard to case: "Yes" and " yes " are two texts but one distinct value, and 1
  // < 2 gives null.
  if (new Set(texts.map((text) => text.toLowerCase())).size < texts.length) return null;
  const options = texts.map((text, index) => ({ id: `o${index + 1}`, text }));
  return sanitizePoll({ question, options, multi, endsAt });
}

/**
 * The end belongs to the closed time: with an end of 100, a poll is open at 99 and closed at 100.
 * The sender's closing holds whatever the time.
 */
export function isPollClosed({ poll, pollClosed }: RichContent, now: number): boolean {
  return pollClosed === true || (poll?.endsAt !== undefined && now >= poll.endsAt);
}

export interface Vote {
  voterId: string;
  /** None take the vote back. */
  choices?: readonly string[];
  /** The service's, so that every device takes the same votes. */
  time: number;
  /** Without a word on it, a vote stays as anonymous as it was. */
  anonymous?: boolean;
}

/**
 * Applies the votes in the order given, without sorting them by time, so a voter's later entry
 * replaces the earlier one. The object passed in is never changed, and it is returned itself when
 * there is no poll or no vote counts.
 */
export function applyVotes(rich: RichContent, cast: readonly Vote[]): RichContent {
  const { poll } = rich;
  // Judged by the time of the vote and not by the clock here, so one cast before the end still
  // counts when it is applied afterwards.
  const counted = cast.filter(({ time }) => !isPollClosed(rich, time));
  if (!poll || counted.length === 0) return rich;
  const votes = new Map(Object.entries(rich.votes ?? {}));
  const hidden = new Set(Object.keys(rich.votePrivacy ?? {}));
  for (const { voterId, choices = [], anonymous } of counted) {
    const valid = validChoices(poll, choices);
    // `??` keeps false apart from undefined: false names the voter again, undefined keeps what was
    // stored. Without a valid choice there is no vote left to hide, so the entry goes as well.
    const isHidden = valid.length > 0 && (anonymous ?? hidden.has(voterId));
    if (valid.length > 0) votes.set(voterId, valid);
    else votes.delete(voterId);
    if (isHidden) hidden.add(voterId);
    else hidden.delete(voterId);
  }
  // Taken out first, because spreading all of `rich` would bring the old entries back once nobody
  // is hidden any more.
  const { votePrivacy, ...others } = rich;
  return {
    ...others,
    votes: Object.fromEntries(votes),
    ...(hidden.size > 0 && { votePrivacy: Object.fromEntries([...hidden].map((id) => [id, true as const])) }),
  };
}

/**
 * Repeats and unknown ids go before the cut to one, so "x", "o2", "o1" in a single choice gives
 * "o2". The voter's own order is kept.
 */
function validChoices({ options, multi }: PollDefinition, optionIds: readonly string[]): string[] {
  const known = new Set(options.map(({ id }) => id));
  const choices = [...new Set(optionIds)].filter((id) => known.has(id));
  return multi ? choices : choices.slice(0, 1);
}

/** Only its sender closes a poll. */
export function closePollBy(rich: RichContent, senderId: string, closerId: string): RichContent {
  return rich.poll && senderId === closerId ? { ...rich, pollClosed: true } : rich;
}

export interface PollBallot {
  voterId: string;
  /** At least one option id. */
  choices: string[];
}

/**
 * Checks the stored choices against the poll once more, so a vote for an option that isn't there
 * counts nowhere. The tally, the number of voters and the voter list all start from here and
 * therefore agree.
 */
export function pollBallots({ poll, votes = {} }: RichContent): PollBallot[] {
  if (!poll) return [];
  return Object.entries(votes)
    .map(([voterId, optionIds]) => ({ voterId, choices: validChoices(poll, optionIds) }))
    .filter(({ choices }) => choices.length > 0);
}

export function tallyPollVotes(rich: RichContent): (PollOption & { votes: number })[] {
  const ballots = pollBallots(rich);
  // With several choices allowed, these counts can add up to more than the number of voters.
  return (rich.poll?.options ?? []).map((option) => ({
    ...option,
    votes: ballots.filter(({ choices }) => choices.includes(option.id)).length,
  }));
}

export function countPollVoters(rich: RichContent): number {
  return pollBallots(rich).length;
}

/**
 * A total of zero gives 0 instead of NaN, and 4 of 3 is held at 100. Shares are rounded one by
 * one, so three thirds show as 33 each and add up to 99.
 */
export function pollPercent(count: number, total: number): number {
  return total === 0 ? 0 : Math.min(100, Math.max(0, Math.round((count / total) * 100)));
}

export interface PollVoter {
  /**
   * For unnamed voters it holds a running number in place of the id.
   */
  key: string;
  /** Null for those who asked not to be named. */
  userId: string | null;
  name: string;
  /** The texts of the chosen options. */
  choices: string[];
}

/** With an option id, only those who chose it. */
export function pollVoterList(
  rich: RichContent,
  nameOf: (userId: string) => string,
  optionId?: string | null,
): PollVoter[] {
  const texts = new Map(rich.poll?.options.map(({ id, text }) => [id, text]));
  const hidden = new Set(Object.keys(rich.votePrivacy ?? {}));
  const named: PollVoter[] = [];
  const unnamed: PollVoter[] = [];
  for (const { voterId, choices: optionIds } of pollBallots(rich)) {
    if (optionId && !optionIds.includes(optionId)) continue;
    // Lists everything the voter chose, even when an option id narrows down who is listed.
    const choices = optionIds.map((id) => texts.get(id) ?? "");
    if (hidden.has(voterId)) {
      // The number depends on who else is listed, so it doesn't mark the same voter from one call
      // to the next.
      unnamed.push({ key: `anonymous-${unnamed.length}`, userId: null, name: "Anonymous voter", choices });
    } else {
      named.push({ key: `member-${voterId}`, userId: voterId, name: nameOf(voterId), choices });
    }
  }
  // Named voters are sorted by name; unnamed ones follow in the order of the stored votes.
  return [...named.sort((one, other) => one.name.localeCompare(other.name)), ...unnamed];
}

export function pollFallbackText({ question, options }: PollDefinition): string {
  const lines = options.map(({ emoji, text }, index) => `${index + 1}. ${emoji ? `${emoji} ` : ""}${text}`);
  return [`📊 ${question}`, ...lines].join("\n");
}
