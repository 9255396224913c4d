/**
 * The addresses that a build is made for. They are compared against, never looked up, so a build for another
 * deployment changes this file and nothing else.
 */

/** The web origin that the app's pages run under; their files come from the package. */
export const ORIGIN = "https://app.vantro.example";

/** Hosts of the service's own web pages: links to them open in the browser without a question. */
export const OWN_WEB_HOSTS: readonly string[] = ["vantro.example", "www.vantro.example", "app.vantro.example"];

/** The video service whose embedded players the page may frame. */
export const VIDEO_EMBED_ORIGIN = "https://www.youtube-nocookie.com";

export const DISCORD_ORIGIN = "https://discord.com";

/** What the packaged network configuration is written from. */
export const PACKAGED_NETWORK = {
  apiOrigin: "https://api.vantro.example",
  websocketUrl: "wss://api.vantro.example/v1/ws",
  connectOrigins: ["https://media.vantro.example", "wss://media.vantro.example"],
  updateOrigin: "https://updates.vantro.example/desktop-updates",
};
