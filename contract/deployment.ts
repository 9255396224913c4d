/**
 * The addresses that a build is made for. They are compared against, never looked up, so a build for another
 * deployment changes `deployment.json` and nothing else.
 */
import deployment from "./deployment.json" with { type: "json" };

/** The web origin that the app's pages run under; their files come from the package. */
export const ORIGIN = deployment.origin;

/** The service's public web site, with its legal pages. */
export const WEB_SITE = deployment.webSite;

/** Hosts of the service's own web pages: links to them open in the browser without a question. */
export const OWN_WEB_HOSTS: readonly string[] = deployment.ownWebHosts;

/** The video service whose embedded players the page may frame. */
export const VIDEO_EMBED_ORIGIN = deployment.videoEmbedOrigin;

export const DISCORD_ORIGIN = deployment.discordOrigin;
