/** What people build on the service: bots of their own, and websites and apps that others sign in to with their account. */
import type { Area, Service } from "../service";
import { forgetSignInApps } from "./apps/app-records";
import { consentRoutes } from "./apps/consent";
import { ownAppRoutes } from "./apps/own-apps";
import { tokenRoutes } from "./apps/tokens";
import { userInfoRoutes } from "./apps/user-info";
import { forgetOwnBots } from "./bots/bot-records";
import { commandRoutes } from "./bots/commands";
import { botDirectoryRoutes } from "./bots/directory";
import { installingRoutes } from "./bots/installing";
import { endOldInteractions, interactionRoutes } from "./bots/interactions";
import { ownBotRoutes } from "./bots/own-bots";
import { ownPostRoutes } from "./bots/own-posts";

/**
 * The route makers and endOldInteractions are handed over uncalled. Those for tokens and user
 * info, for instance, get the service as an argument and hold no state of their own.
 */
export const developerArea: Area = {
  routes: [
    ownBotRoutes,
    botDirectoryRoutes,
    installingRoutes,
    commandRoutes,
    interactionRoutes,
    ownPostRoutes,
    ownAppRoutes,
    consentRoutes,
    tokenRoutes,
    userInfoRoutes,
  ],
  forAllPages: ["/v2/oauth/token", "/v2/oauth/userinfo"],
  features: ["bots", "bot-directory", "oauth-apps"],
  // The id may be a person's or a bot's. forgetOwnBots removes the bot record only under the id it
  // is given, and has the users of a maker's bots removed one by one.
  forgetUser(service: Service, userId: string) {
    forgetOwnBots(service, userId);
    forgetSignInApps(service, userId);
  },
  everySecond: endOldInteractions,
};
