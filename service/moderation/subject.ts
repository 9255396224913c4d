/** The person whom a moderator acts on. */
import * as v from "valibot";
import { MEMBER_LIMITS } from "../../contract/communities/member-limits";
import { ApiFailure } from "../failure";
import { checkAnswers } from "../rights/rank";
import type { Standing } from "../rights/standing";
import type { Service } from "../service";

/** What is blank is none. */
export const noteOf = (longest: number) =>
  v.nullish(
    v.pipe(
      v.string(),
      v.trim(),
      v.maxLength(longest),
      v.transform((text) => text || null),
    ),
    null,
  );

export const reason = noteOf(MEMBER_LIMITS.reason);

/** Whoever has just left can still be kept from coming back. */
export function checkSubject(service: Service, actor: Standing, userId: string): void {
  if (!service.users.get(userId)) throw new ApiFailure(404, "not_found", "That person isn't here any more.");
  if (userId === actor.userId) throw new ApiFailure(400, "invalid_request", "You can't do that to yourself.");
  checkAnswers(service, actor, userId);
}
