/** Every channel between the page and the host. Requests are answered once; pushes go to the main window's page. */

export const REQUESTS = {
  state: "desktop:state",
  preferences: "desktop:preferences",
  busy: "desktop:busy",
  clearCache: "desktop:clear-cache",
  resetPermissions: "desktop:reset-permissions",
  external: "desktop:external",
  update: "desktop:update",
  seal: "desktop:seal",
  unseal: "desktop:unseal",
  notify: "desktop:notify",
  social: "desktop:social",
  resumeSocial: "desktop:resume-social",
  finishSocial: "desktop:finish-social",
  cancelSocial: "desktop:cancel-social",
  discord: "desktop:discord",
  cancelDiscord: "desktop:cancel-discord",
  captureSources: "desktop:capture-sources",
  captureChoose: "desktop:capture-choose",
} as const;

/**
 * These go the other way, from host to page, so they stand apart from the requests and a push name
 * can't pass where a request is expected.
 */
export const PUSHES = {
  stateChanged: "desktop:state-changed",
  navigate: "desktop:navigate",
  settings: "desktop:settings",
  socialReturn: "desktop:social-return",
} as const;

/**
 * A union of the channel strings themselves, not of their keys. It follows the table as long as
 * that stays `as const`; without it the union would widen to `string`.
 */
export type RequestChannel = (typeof REQUESTS)[keyof typeof REQUESTS];
export type PushChannel = (typeof PUSHES)[keyof typeof PUSHES];
