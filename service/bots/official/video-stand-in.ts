/** The video site, as this machine plays it: it knows every channel, and each has a new video every ten minutes. */
import type { VideoSite } from "./video-site";

const EVERY_MS = 10 * 60_000;

export const VIDEO_STAND_IN: VideoSite = {
  async findChannel({ name }) {
    const id = `made-up-${name.replace(/[^\w-]/g, "").slice(0, 40)}`;
    return { id, name: `${name.replace("@", "")} (made up)`, uploads: id };
  },

  async latestUploads(id) {
    const number = Math.floor(Date.now() / EVERY_MS);
    return [{ id: `${id}-${number}`, title: `Video ${number}`, publishedAt: number * EVERY_MS }];
  },
};
