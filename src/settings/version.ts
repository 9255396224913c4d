/** By which the service's staff knows what somebody is using. */
export const WEB_CLIENT_VERSION = "0.3.0";
