/** Posts the new videos of the channels that a community follows. */
import * as v from "valibot";
import { OFFICIAL_BOT_LIMITS as LIMITS } from "../../../contract/bots/official/bot-settings";
import { fillPlaceholders } from "../../../contract/bots/official/bot-texts";
import { isLonger } from "../../../contract/bots/official/settings-problems";
import { readVideoSource, VIDEO_SITE } from "../../../contract/bots/official/video-source";
import { ApiFailure } from "../../failure";
import type { Call } from "../../http";
import { refusal } from "../../rights/posting-rules";
import type { Standing } from "../../rights/standing";
import { orgTables } from "../../rights/tables";
import type { Routes } from "../../router";
import { newId } from "../../secrets";
import type { Service } from "../../service";
import { mayCall, say } from "../speaking";
import { attempt, type BotAtWork, type BotWork, botAtWork } from "./at-work";
import { noteChange } from "./changing-bots";
import { checkChannel } from "./channels";
import { enterChannel, mayEdit, pickedChannel } from "./setting-up";
import type { Upload } from "./video-site";

/**
 * Ties YouTube channels to channels of a community and posts what is new there. The routes list,
 * add and remove such watches, and follow asks the video site which channel is meant. On a tick,
 * checkDueWatches takes the watches that are due and puts off their next check, and checkNow
 * fetches the uploads and hands the new ones to post. The stored postedUpTo tells new from old and
 * moves on with each post. One abort controller per service ends the checks under way.
 */
const PAUSE_MS = 10 * 60_000;
/**
 * With 25 watches due, three calls in a row take 10, 10 and 5, since those taken are no longer
 * due.
 */
const MOST_AT_ONCE = 10;
const USUAL_LINE = "📺 {creator} posted a new video: {title}\n{url} {role}";

interface WatchRecord {
  id: string;
  orgId: string;
  source: string;
  youtubeChannelId: string;
  creator: string;
  uploads: string;
  channelId: string;
  roleId: string | null;
  message: string | null;
  createdAt: number;
  /**
   * Null until the site has first answered; a failed check leaves it as it was.
   */
  checkedAt: number | null;
  checksAt: number;
  /** Whatever came out until then has been posted. */
  postedUpTo: number;
}

export function watchTables({ store }: Pick<Service, "store">) {
  const watches = store.largeTable<WatchRecord>("alert_watches");
  return {
    watches,
    watchesIn: watches.index("orgId", "createdAt"),
    watchesFor: watches.index("channelId"),
    watchesDue: watches.index("checksAt"),
  };
}

/**
 * A role or message left out counts the same as null. The message is trimmed before it is
 * measured, so spaces around it don't use up its length.
 */
const watchBody = v.object({
  source: v.pipe(v.string(), v.trim(), v.maxLength(300)),
  channelId: v.string(),
  roleId: v.nullish(v.string(), null),
  message: v.nullish(
    v.pipe(
      v.string(),
      v.trim(),
      v.check((text) => !isLonger(text, LIMITS.alertMessage)),
    ),
    null,
  ),
});

export const alerts: BotWork = {
  check(bot) {
    const { watchesIn } = watchTables(bot.service);
    const known = watchesIn.list({ orgId: bot.orgId });
    const count = known.length === 1 ? "1 channel is followed" : `${known.length} channels are followed`;
    const places = known.map(({ creator, channelId }) => {
      return checkChannel(bot, creator, channelId, { ok: false, detail: "" });
    });
    return [{ label: "YouTube channels", ok: true, detail: count }, ...places];
  },
};

export function alertRoutes(service: Service): Routes {
  const { watches, watchesIn } = watchTables(service);
  const place = "/v1/orgs/:org/official-bots/alerts/watches";
  return {
    [`GET ${place}`]: (call) => {
      const { org } = mayEdit(service, call);
      const known = watchesIn.list({ orgId: org.id });
      return {
        watches: known.map((watch) => describe(service, watch)),
        limit: LIMITS.alertWatches,
        defaultMessage: USUAL_LINE,
      };
    },

    [`POST ${place}`]: async (call) => {
      const body = await call.json(watchBody);
      const watch = await follow(service, call, body);
      return { watch: describe(service, watch) };
    },

    [`DELETE ${place}/:watch`]: (call) => {
      const standing = mayEdit(service, call);
      const watch = watches.get(call.param("watch"));
      // An unknown watch and one of another community get the same answer as a removal, so a
      // repeated delete succeeds and nothing is told of other communities.
      if (watch?.orgId !== standing.org.id) return { ok: true };
      service.store.together(() => {
        watches.remove(watch.id);
        noteChange(service, standing, "alerts", `no longer follows ${watch.creator}`);
      });
      return { ok: true };
    },
  };
}

async function follow(
  service: Service,
  call: Call,
  { source, channelId, roleId, message }: v.InferOutput<typeof watchBody>,
): Promise<WatchRecord> {
  // Asked here too, so that whoever may not follow is refused before the site is troubled.
  checkMayFollow(service, mayEdit(service, call), channelId, roleId);
  const named = readVideoSource(source);
  const found = named && (await service.videoSite?.findChannel(named));
  if (!found) {
    throw new ApiFailure(404, "alerts_source_unknown", "YouTube doesn't know that channel.");
  }
  // Much can have changed while the site was asked.
  const standing = mayEdit(service, call);
  const bot = checkMayFollow(service, standing, channelId, roleId);
  const orgId = standing.org.id;
  const { watches, watchesIn } = watchTables(service);
  // From here to the put nothing is awaited, so two requests for the same channel can't both pass
  // the checks below.
  const known = watchesIn.list({ orgId });
  // The pair counts: the same YouTube channel may be followed again into another channel.
  if (known.some((watch) => watch.youtubeChannelId === found.id && watch.channelId === channelId)) {
    throw new ApiFailure(409, "conflict", "That YouTube channel already posts in that channel.");
  }
  if (known.length >= LIMITS.alertWatches) {
    const text = `A community follows up to ${LIMITS.alertWatches} channels.`;
    throw new ApiFailure(403, "watch_limit", text);
  }
  // One time serves all the fields: what came out up to then counts as posted, and the first check
  // is due ten minutes later. An empty message is stored as null and so gets the usual line.
  const now = service.now();
  return service.store.together(() => {
    enterChannel(service, standing, bot.userId, channelId);
    noteChange(service, standing, "alerts", `follows ${found.name}`);
    return watches.put({
      id: newId("wat"),
      orgId,
      source,
      youtubeChannelId: found.id,
      creator: found.name,
      uploads: found.uploads,
      channelId,
      roleId,
      message: message || null,
      createdAt: now,
      checkedAt: null,
      checksAt: now + PAUSE_MS,
      postedUpTo: now,
    });
  });
}

function checkMayFollow(
  service: Service,
  standing: Standing,
  channelId: string,
  roleId: string | null,
): BotAtWork {
  if (!service.videoSite) {
    throw new ApiFailure(409, "alerts_unconfigured", "This server has no YouTube API key.");
  }
  const bot = botAtWork(service, standing.org.id, "alerts");
  if (!bot) throw new ApiFailure(409, "official_bot_off", "Turn the bot on first.");
  const place = pickedChannel(service, standing, channelId);
  // Nobody calls people through a bot whom they couldn't call themselves.
  if (roleId !== null && !mayCall(service, place, roleId)) {
    throw refusal("role_mention_not_allowed");
  }
  return bot;
}

function describe(service: Service, watch: WatchRecord) {
  const { uploads, checksAt, postedUpTo, orgId, ...shown } = watch;
  return {
    ...shown,
    active: service.videoSite !== null && botAtWork(service, orgId, "alerts") !== undefined,
  };
}

/** Each is put off before the site is asked, so that nothing is asked twice. */
export async function checkDueWatches(service: Service): Promise<void> {
  const { watches, watchesDue } = watchTables(service);
  const now = service.now();
  const due = watchesDue.list({}, { before: { checksAt: now + 1 }, limit: MOST_AT_ONCE });
  const checks = due.map((watch) => {
    // Comes before the look at the bot, so a watch whose bot is off also waits its ten minutes
    // instead of taking up one of the ten places on every tick.
    watches.update(watch.id, { checksAt: now + PAUSE_MS });
    const bot = botAtWork(service, watch.orgId, "alerts");
    return bot && checkNow(bot, watch);
  });
  await Promise.all(checks);
}

const stops = new WeakMap<Service, AbortController>();

function stopOf(service: Service): AbortController {
  const known = stops.get(service) ?? new AbortController();
  stops.set(service, known);
  return known;
}

export async function stopChecks(service: Service): Promise<void> {
  // The controller stays in the map, so a check begun later for the same service finds its signal
  // already aborted and posts nothing.
  stopOf(service).abort();
}

async function checkNow(bot: BotAtWork, { id, uploads }: WatchRecord): Promise<void> {
  const { service } = bot;
  const { watches } = watchTables(service);
  if (!service.videoSite) return;
  const { signal } = stopOf(service);
  // A failure becomes a value here, so that one failed request doesn't reject the Promise.all over
  // the others.
  const answer = await service.videoSite.latestUploads(uploads, signal).catch((error: Error) => error);
  // Leaving here keeps a request ended by stopChecks out of the bot's history. The watch may also
  // have been removed during the wait.
  if (signal.aborted || !watches.get(id)) return;
  if (answer instanceof Error) {
    // Throwing inside attempt is how the failure gets into the bot's history. The mark stays, so
    // the next check covers the same span.
    attempt(bot, "Check for videos", () => {
      throw answer;
    });
    return;
  }
  watches.update(id, { checkedAt: service.now() });
  for (const upload of answer) {
    // Read afresh because each post moves the mark. With postedUpTo at 100 and uploads from 90,
    // 110 and 120, the first is skipped, the second moves the mark to 110 and the third to 120. If
    // 110 fails, the mark stays at 100 and both wait for the next check. The loop needs the oldest
    // first: a newer one posted earlier would hide those before it.
    const watch = watches.get(id);
    if (!watch || upload.publishedAt <= watch.postedUpTo) continue;
    // What can't be posted now is tried again, so that they come in their order.
    if (!attempt(bot, "New video", () => post(bot, watch, upload))) return;
  }
}

function post({ service, userId }: BotAtWork, watch: WatchRecord, { id, title, publishedAt }: Upload) {
  const { channelId, roleId, creator, message } = watch;
  const known = roleId === null ? undefined : orgTables(service).roles.get(roleId);
  // A role that is archived or gone is left out, and the video is still posted.
  const role = known?.archived ? undefined : known;
  const text = fillPlaceholders(message ?? USUAL_LINE, {
    creator,
    title,
    url: `https://www.${VIDEO_SITE}/watch?v=${id}`,
    role: role ? `@${role.name}` : "",
  });
  // Without a role the usual line ends in a space, which the trim removes.
  const said = { text: text.trim(), roleMentions: role && [role.id] };
  return say(service, userId, channelId, said, {
    calls: said.roleMentions,
    // Without this the next check would post the same video again.
    along: () => watchTables(service).watches.update(watch.id, { postedUpTo: publishedAt }),
  });
}
