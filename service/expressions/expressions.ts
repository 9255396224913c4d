/** The emoji and stickers that communities bring along: managers add them, and whoever gets a message sees them. */
import { createHash } from "node:crypto";
import * as v from "valibot";
import { signedInUser } from "../accounts/sessions";
import { ApiFailure } from "../failure";
import type { Call } from "../http";
import { pictureForm } from "../people/picture-form";
import { answerPicture, keepPicture, removePicture } from "../pictures";
import { log } from "../rights/activity-log";
import { announceOrg } from "../rights/org-members";
import { demand, standingIn } from "../rights/standing";
import type { Routes } from "../router";
import { newId } from "../secrets";
import type { Service } from "../service";

/**
 * 256 KiB, as 256 × 1024 = 262,144 bytes. The upload route passes it along when it reads the body.
 */
const LARGEST_PICTURE = 262_144;
/**
 * For each community, with the kinds counted apart: with 49 emoji there the next goes in, with 50
 * it is refused. The keys also give the type of `kind`.
 */
const LIMITS = { emoji: 50, sticker: 20 };
const ID_STARTS = { emoji: "emj", sticker: "stk" };

interface ExpressionRecord {
  id: string;
  orgId: string;
  kind: keyof typeof LIMITS;
  name: string;
  animated: boolean;
  /** Of the picture, in hexadecimal digits. */
  sha256: string;
  size: number;
  createdBy: string;
  createdAt: number;
}

function expressionTables({ store }: Service) {
  const expressions = store.largeTable<ExpressionRecord>("expressions");
  // Queries here give a leading part of this key: the community alone for lists, with the kind for
  // the limit, and all three for a taken name.
  return { expressions, expressionsOf: expressions.index("orgId", "kind", "name") };
}

/**
 * `party_1` passes; `Party` and `a` don't. Colons can't occur, so `:name:` in refusals and the log
 * stays unambiguous.
 */
const name = v.pipe(v.string(), v.regex(/^[a-z0-9_]{2,32}$/));
const uploadQuery = v.object({ kind: v.picklist(["emoji", "sticker"]), name });
const nameBody = v.object({ name });

export function expressionRoutes(service: Service): Routes {
  const { expressions, expressionsOf } = expressionTables(service);

  /** Gives the user, if they look after the community's emoji. */
  const managerOf = (call: Call, orgId: string) => {
    const { user } = signedInUser(service, call);
    const { rights } = standingIn(service, orgId, user.id);
    demand(rights, "expressions.manage", "You can't change this community's emoji and stickers.");
    return user;
  };
  const expressionOf = (call: Call) => {
    const expression = expressions.get(call.param("expression"));
    if (!expression) throw new ApiFailure(404, "not_found", "That emoji or sticker is gone.");
    return expression;
  };

  return {
    "GET /v1/orgs/:org/expressions": (call) => {
      const { user } = signedInUser(service, call);
      const { org } = standingIn(service, call.param("org"), user.id);
      return { expressions: expressionsOf.list({ orgId: org.id }), limits: LIMITS };
    },

    "POST /v1/orgs/:org/expressions": async (call) => {
      const orgId = call.param("org");
      const bytes = await call.bytes(LARGEST_PICTURE);
      // Asked only once the body is in: from here to the write nothing awaits, so rights, room and
      // names can't change in between within this process.
      const { id: createdBy } = managerOf(call, orgId);
      // The body is the bare picture, so kind and name come in the address. Of a parameter given
      // twice, the last counts.
      const query = v.safeParse(uploadQuery, Object.fromEntries(call.url.searchParams));
      if (!query.success) throw new ApiFailure(400, "invalid_request", "That name can't be used.");
      return { expression: addExpression(service, { ...query.output, orgId, createdBy }, bytes) };
    },

    "PATCH /v1/expressions/:expression": async (call) => {
      const { name } = await call.json(nameBody);
      // Read after the body has arrived, so that an expression deleted meanwhile answers 404 and
      // isn't put back.
      const { kind, orgId, name: before } = expressionOf(call);
      const user = managerOf(call, orgId);
      // An unchanged name would find this very record and be refused as taken.
      if (name !== before) refuseTaken(service, { kind, orgId, name });
      const renamed = { ...expressionOf(call), name };
      return { expression: change(service, user.id, "rename", renamed, () => expressions.put(renamed)) };
    },

    "DELETE /v1/expressions/:expression": (call) => {
      const expression = expressionOf(call);
      const user = managerOf(call, expression.orgId);
      change(service, user.id, "delete", expression, () => {
        expressions.remove(expression.id);
        removePicture(service, expression.id);
      });
      return { ok: true };
    },

    // Messages carry them out of their community, so whoever knows the id may look.
    "GET /v1/expressions/:expression/image": (call) => {
      signedInUser(service, call);
      // The id goes through the table first, so one that belongs to no expression answers 404.
      return answerPicture(service, expressionOf(call).id);
    },
  };
}

type Named = Pick<ExpressionRecord, "orgId" | "kind" | "name">;

/**
 * Callers have to check the rights, the shape of the name and the size of the picture beforehand.
 * Here the picture's form, the room and the name are checked, all before anything is written.
 */
export function addExpression(
  service: Service,
  given: Named & Pick<ExpressionRecord, "createdBy">,
  bytes: Buffer,
): ExpressionRecord {
  const { orgId, kind, createdBy } = given;
  const { expressions, expressionsOf } = expressionTables(service);
  const form = pictureForm(bytes);
  if (!form) throw new ApiFailure(400, "invalid_picture", "Choose a PNG, GIF or WebP picture.");
  if (expressionsOf.count({ orgId, kind }) >= LIMITS[kind]) {
    throw new ApiFailure(409, "limit_reached", "This community has no room for more of them.");
  }
  refuseTaken(service, given);
  return change(service, createdBy, "create", given, () => {
    const id = newId(ID_STARTS[kind]);
    // Kept under the record's own id, by which the image route and both ways of removal find it
    // again.
    keepPicture(service, id, "emoji", bytes);
    return expressions.put({
      ...given,
      id,
      animated: form.isMoving,
      sha256: createHash("sha256").update(bytes).digest("hex"),
      size: bytes.length,
      createdAt: service.now(),
    });
  });
}

/**
 * Emoji and stickers don't compete: a sticker may be called `party` beside an emoji of that name.
 */
function refuseTaken(service: Service, { orgId, kind, name }: Named): void {
  if (expressionTables(service).expressionsOf.count({ orgId, kind, name }) === 0) return;
  throw new ApiFailure(409, "name_taken", `This community already has a :${name}:.`);
}

/**
 * The log entry and the work share one `together`. An error that leaves it skips the announcement,
 * so members hear only of changes that went through.
 */
function change<T>(
  service: Service,
  userId: string,
  action: string,
  { orgId, name }: Named,
  work: () => T,
): T {
  const result = service.store.together(() => {
    log(service, orgId, userId, { action: `expression.${action}`, detail: `:${name}:` });
    return work();
  });
  announceOrg(service, orgId);
  return result;
}

/**
 * Takes the bare name without colons; a sticker of that name doesn't count.
 */
export function hasEmoji(service: Service, orgId: string, name: string): boolean {
  return expressionTables(service).expressionsOf.count({ orgId, kind: "emoji", name }) > 0;
}

/** For a community that ends. */
export function removeExpressionsOf(service: Service, orgId: string): void {
  const { expressions, expressionsOf } = expressionTables(service);
  // Asked without a kind, the index gives emoji and stickers alike. Nothing is logged or announced
  // here.
  for (const { id } of expressionsOf.list({ orgId })) {
    expressions.remove(id);
    removePicture(service, id);
  }
}
