import { describeWith } from "../../application/readable-error";

/** What the service says, or that it didn't work. */
export const describeFailure = describeWith("That didn't work. Try again.");
