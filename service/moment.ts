/** Times in requests, in milliseconds since the epoch. What no calendar knows would break whoever shows it. */
import * as v from "valibot";

const LAST_MOMENT = 8.64e15;

export const moment = v.pipe(v.number(), v.safeInteger(), v.minValue(0), v.maxValue(LAST_MOMENT));
