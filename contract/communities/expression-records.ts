/** The emoji and stickers that communities bring along, as the service describes them. */
import * as v from "valibot";
import { integer, record, shownName } from "../reading/record";

const EXPRESSION_KINDS = ["emoji", "sticker"] as const;
export type ExpressionKind = (typeof EXPRESSION_KINDS)[number];

export const CustomExpression = record({
  id: v.string(),
  orgId: v.string(),
  kind: v.picklist(EXPRESSION_KINDS),
  name: shownName,
  animated: v.optional(v.boolean(), false),
  /** Of the picture, in lower-case hexadecimal digits. */
  sha256: v.string(),
  /** In bytes. */
  size: v.optional(integer, 0),
  createdBy: v.nullish(v.string()),
  createdAt: v.number(),
  /** Why it can't be used at present. */
  locked: v.nullish(v.string()),
});
export type CustomExpression = v.InferOutput<typeof CustomExpression>;

/** What a community has room for, unless the service says otherwise. */
export const USUAL_LIMITS = { emoji: 50, sticker: 20 };

export const ExpressionList = record({
  expressions: v.array(CustomExpression),
  limits: v.optional(record({ emoji: integer, sticker: integer }), USUAL_LIMITS),
});
export type ExpressionList = v.InferOutput<typeof ExpressionList>;
