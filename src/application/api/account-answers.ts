/** Answers that several account endpoints share. */
import * as v from "valibot";
import { anyObject, record } from "../../../contract/reading/record";

/** A negative answer has another form, so it can't pass for a success. */
export const Done = record({ ok: v.literal(true) });

export const PasskeyChallenge = record({ challengeId: v.string(), options: anyObject });
