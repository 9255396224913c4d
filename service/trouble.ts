/** Failures that a test orders for the next requests to a path, so that it meets them from a real server. */
import * as v from "valibot";

const times = v.optional(v.pipe(v.number(), v.integer(), v.minValue(1)), 1);
const method = v.optional(v.string());

export const troubleSchema = v.variant("kind", [
  /** The request is handled at once; its answer comes late. */
  v.object({ kind: v.literal("delay"), path: v.string(), method, times, ms: v.number() }),
  /** The request isn't handled. */
  v.object({
    kind: v.literal("refuse"),
    path: v.string(),
    method,
    times,
    status: v.pipe(v.number(), v.integer(), v.minValue(400), v.maxValue(599)),
    code: v.string(),
    message: v.optional(v.string(), "The test ordered this failure."),
    retryAfter: v.optional(v.number()),
  }),
  /** The request is handled; the connection breaks in the middle of its answer. */
  v.object({ kind: v.literal("cut"), path: v.string(), method, times }),
]);

export type TroubleOrder = v.InferInput<typeof troubleSchema>;
type Trouble = v.InferOutput<typeof troubleSchema>;

export class Troubles {
  private readonly waiting: Trouble[] = [];

  order(order: TroubleOrder): void {
    this.waiting.push(v.parse(troubleSchema, order));
  }

  /** Takes the oldest trouble that is ordered for this request. */
  take(method: string, path: string): Trouble | null {
    const index = this.waiting.findIndex(
      (trouble) => trouble.path === path && (trouble.method ?? method) === method,
    );
    const trouble = this.waiting[index];
    if (!trouble) return null;
    trouble.times -= 1;
    if (trouble.times === 0) this.waiting.splice(index, 1);
    return trouble;
  }
}
