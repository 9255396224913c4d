/** The rules themselves, or the plain words that communities wrote before they had a list. */
import { useAppState } from "../../application/state/engine-context";
import { useServed } from "../../application/state/use-served";
import { useText } from "../../i18n/text";
import { communityRules } from "./rules-api";
import { RulesList } from "./rules-list";
import "./rules-body.css";

export function RulesBody({ orgId }: { orgId: string }) {
  const text = useText();
  // This older text comes from the app state, apart from the list that is fetched below.
  const plain = useAppState(({ orgs }) => orgs.find(({ id }) => id === orgId)?.rules);
  const { value, error } = useServed(communityRules, orgId);
  // An error counts only while there is no value, so rules that were already loaded stay on screen
  // when a later load fails.
  if (!value && error) {
    return (
      <p className="rules-body-failed" role="alert">
        {text("rules_failed")}
      </p>
    );
  }
  if (!value) return <p className="faint">{text("rules_loading")}</p>;
  // The list goes before the plain text, which shows only once the loaded list proves empty.
  if (value.rules.length > 0) return <RulesList rules={value.rules} />;
  if (!plain) return <p className="faint">{text("rules_none")}</p>;
  return (
    <p className="rules-body-plain" dir="auto">
      {plain}
    </p>
  );
}
