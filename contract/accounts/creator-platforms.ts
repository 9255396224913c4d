/** Where creators have their channels, and how a link to one looks. */
export const CREATOR_PLATFORMS = ["youtube", "tiktok", "twitch", "instagram", "x"] as const;
export type CreatorPlatform = (typeof CREATOR_PLATFORMS)[number];

export const CREATOR_PLATFORM_LABELS: Readonly<Record<CreatorPlatform, string>> = {
  youtube: "YouTube",
  tiktok: "TikTok",
  twitch: "Twitch",
  instagram: "Instagram",
  x: "X",
};

export const CHANNEL_LINK = /^https:\/\/[^\s/$.?#]\S*$/i;
export const POST_LINK = /^https:\/\/\S+$/i;

/** In characters. */
export const CREATOR_LIMITS = { channelName: 100, link: 300 } as const;
