/** Everybody in a community, asked for once for all the screens that need it. */
import { serviceCache } from "../../application/state/service-cache";
import type { MemberRecord } from "../org-records";
import { fetchCommunityMembers } from "./members-api";

export const memberLists = serviceCache<readonly MemberRecord[]>({
  load: fetchCommunityMembers,
  follows: "communitiesRev",
});
