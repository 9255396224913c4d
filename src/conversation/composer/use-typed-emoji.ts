import { useEffect } from "react";
import { toExpressionRef } from "../../../contract/messages/expression-rules";
import { expressionsOfKind, useCommunityExpressions } from "../../expressions/library/expression-lists";
import type { Writing } from "./writing";

/** The list is there by the time that the second colon is typed. */
const BEGUN_NAME = /:[a-z0-9_]{2}/;

/** Whoever types the name of one of the community's emoji means the same as who picks it. */
export function useTypedEmoji(writing: Writing, text: string, orgId: string | null): void {
  const list = useCommunityExpressions(BEGUN_NAME.test(text) ? orgId : null, true);
  useEffect(() => {
    if (list) writing.nameEmoji(expressionsOfKind(list, "emoji").map(toExpressionRef), text);
  }, [writing, text, list]);
}
