/** The user's own record, which their other devices change, too. */
import { UserProfile } from "../../../../contract/people/people-records";
import { openRecord, record } from "../../../../contract/reading/record";
import type { KnownUser, OwnRecord } from "../../state/app-state";
import { mergeUserRecord } from "../../state/state-changes";
import { keepUnchanged } from "../../state/unchanged";
import { type Engine, engineMemory } from "../engine";
import { SerialChains } from "../serial-chains";
import { SharedLoad, TOLD_TOGETHER_MS } from "./shared-load";
import { untilAnswered } from "./until-answered";

/** With all that only they see, for the screens that show it. */
const OwnUserAnswer = record({ user: openRecord(UserProfile.entries) });

const memory = engineMemory((engine) => ({
  /** Changes and questions go one after another, so that each answer is the newest. */
  requests: new SerialChains(),
  refreshing: new SharedLoad(() => untilAnswered(engine, () => fetchOwnRecord(engine)), TOLD_TOGETHER_MS),
}));

function oneByOne<Answer>(engine: Engine, request: () => Promise<Answer>): Promise<Answer> {
  return memory(engine).requests.run("", request);
}

async function loadOwnUser(engine: Engine) {
  const { live } = engine;
  const { user } = await engine.api.json("GET", "/v1/users/me", OwnUserAnswer);
  if (!live.aborted) showOwnUser(engine, user);
  return user;
}

/** It shows, too. Fails when the service doesn't answer. */
export function fetchOwnRecord(engine: Engine): ReturnType<typeof loadOwnUser> {
  return oneByOne(engine, () => loadOwnUser(engine));
}

/** After a change that others tell of, too. Never fails: the user stays as they were. */
export async function refreshOwnUser(engine: Engine): Promise<void> {
  await memory(engine)
    .refreshing.again()
    .catch(() => {});
}

/** The service has said that something of it has changed. */
export function ownUserTold(engine: Engine): void {
  memory(engine)
    .refreshing.told()
    .catch(() => {});
}

/** For a change that is answered with the whole record, which shows at once. */
export function changeOwnUser<User extends UserProfile>(
  engine: Engine,
  change: () => Promise<User>,
): Promise<User> {
  return oneByOne(engine, async () => {
    const user = await change();
    showOwnUser(engine, user);
    return user;
  });
}

export function changeOwnPresence(
  engine: Engine,
  presenceMode: OwnRecord["presenceMode"],
  presenceUntil: number | null,
): Promise<void> {
  return oneByOne(engine, async () => {
    const body = { mode: presenceMode, until: presenceUntil };
    await engine.api.call("PUT", "/v1/users/me/presence", { body });
    engine.state.update((state) => ({
      ...state,
      me: state.me && { ...state.me, presenceMode, presenceUntil },
    }));
  });
}

function showOwnUser(engine: Engine, user: UserProfile): void {
  engine.state.update((state) => {
    const known = state.users[user.id];
    const shown = keepUnchanged(known, ownUser(user, known));
    return {
      ...state,
      users: shown === known ? state.users : { ...state.users, [user.id]: shown },
      me: state.me && keepUnchanged(state.me, withProfile(state.me, user)),
    };
  });
}

function ownUser(user: UserProfile, known: KnownUser | undefined): KnownUser {
  const { notificationsPaused = null, presence = null } = known ?? {};
  return { ...mergeUserRecord({ ...user, notificationsPaused }, known), online: true, presence };
}

function withProfile(me: OwnRecord, user: UserProfile): OwnRecord {
  return {
    ...me,
    username: user.username,
    displayName: user.displayName,
    avatarColor: user.avatarColor,
    statusText: user.statusText,
    statusEmoji: user.statusEmoji,
    statusExpiresAt: user.statusExpiresAt,
    notificationsPausedUntil: user.notificationsPausedUntil,
    presenceMode: user.presenceMode,
    presenceUntil: user.presenceUntil,
    freshStartFrom: user.freshStartFrom,
    pronouns: user.pronouns,
    profileBanner: user.profileBanner,
  };
}
