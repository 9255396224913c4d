/**
 * Stands in for the outside platforms on this machine: whoever applies sets up their channel here, with what its bio
 * says, and the staff see what the service found there.
 */
import * as v from "valibot";
import {
  CREATOR_PLATFORM_LABELS,
  CREATOR_PLATFORMS,
  type CreatorPlatform,
} from "../../contract/accounts/creator-platforms";
import { escaped, page } from "../accounts/social-pages";
import { ApiFailure } from "../failure";
import type { Answer, Call } from "../http";
import type { Routes } from "../router";
import type { Service } from "../service";

interface ChannelRecord {
  /** The platform and the channel's name there. */
  id: string;
  bio: string;
  followers: number;
}

const LONGEST_FORM = 16 * 1024;

const form = v.object({
  bio: v.pipe(v.string(), v.maxLength(1000)),
  followers: v.pipe(v.string(), v.regex(/^\d{1,11}$/), v.transform(Number)),
});
const place = v.object({
  platform: v.picklist(CREATOR_PLATFORMS),
  name: v.pipe(v.string(), v.regex(/^[\w.-]{1,100}$/), v.toLowerCase()),
});

function channelTable({ store }: Pick<Service, "store">) {
  return store.largeTable<ChannelRecord>("outside_channels");
}

/** Whatever the platform's address is, a channel's own name ends the link to it. */
export function findChannel(
  service: Service,
  platform: CreatorPlatform,
  link: string,
): ChannelRecord | undefined {
  const name = new URL(link).pathname.split("/").findLast((part) => part !== "") ?? "";
  return channelTable(service).get(`${platform} ${name.replace(/^@/, "").toLowerCase()}`);
}

export function channelRoutes(service: Service): Routes {
  const channels = channelTable(service);
  const open = (call: Call) => {
    const asked = v.safeParse(place, call.params);
    if (!asked.success) throw new ApiFailure(404, "not_found", "There is no such channel.");
    const { platform, name } = asked.output;
    const id = `${platform} ${name}`;
    return { platform, name, channel: channels.get(id) ?? { id, bio: "", followers: 0 } };
  };
  return {
    "GET /channels/:platform/:name": (call) => {
      const { platform, name, channel } = open(call);
      return channelPage(platform, name, channel);
    },

    "POST /channels/:platform/:name": async (call) => {
      const typed = v.safeParse(form, Object.fromEntries(await call.form(LONGEST_FORM)));
      if (!typed.success) throw new ApiFailure(400, "invalid_request", "Followers are a whole number.");
      const { platform, name, channel } = open(call);
      return channelPage(platform, name, channels.put({ id: channel.id, ...typed.output }));
    },
  };
}

function channelPage(platform: CreatorPlatform, name: string, { bio, followers }: ChannelRecord): Answer {
  const label = CREATOR_PLATFORM_LABELS[platform];
  return page(
    `${name} on ${label}`,
    `<h1>${name}</h1>
    <p>This page stands in for ${label} on this machine. Run whatever channel you like.</p>
    <form method="post">
      <label>Bio <input name="bio" maxlength="1000" value="${escaped(bio)}"></label>
      <label>Followers <input name="followers" inputmode="numeric" required value="${followers}"></label>
      <button>Save</button>
    </form>`,
  );
}
