/** Accounts elsewhere that people show on their profiles, with what they do there. */
import { linkedAccountTable } from "../people/linked-account-records";
import type { Area } from "../service";
import { linkRoutes, unlink } from "./links";
import { refreshAccounts } from "./refresh";
import { signInRoutes, signInTable } from "./sign-in";

export const linkedAccountArea: Area = {
  routes: [linkRoutes, signInRoutes],
  features: ["connections-v2"],
  forgetUser(service, userId) {
    for (const link of linkedAccountTable(service).listBy("userId", userId)) unlink(service, link);
    signInTable(service).removeWhere((signIn) => signIn.userId === userId);
  },
  everySecond: refreshAccounts,
};
