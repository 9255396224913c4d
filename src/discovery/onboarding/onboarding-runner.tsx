/** Takes a member through the questions of a community, and then to where they begin. */
import { useEffect, useEffectEvent, useState } from "react";
import type { OnboardingSettings } from "../../../contract/communities/onboarding-settings";
import { ApiError } from "../../application/api/api";
import type { Engine } from "../../application/engine/engine";
import { navigateTo } from "../../application/navigation/routes";
import { errorMessageOr } from "../../application/readable-error";
import { useEngine } from "../../application/state/engine-context";
import { reloadCommunityChannels } from "../../community/channels/channel-lists";
import { finishOnboarding } from "../../community/org-api";
import { say } from "../../i18n/text";
import { fetchOnboarding } from "./onboarding-api";
import { OnboardingQuestionsDialog } from "./onboarding-questions-dialog";

interface OnboardingRunnerProps {
  orgId: string;
  onClose: () => void;
}

export default function OnboardingRunner({ orgId, onClose }: OnboardingRunnerProps) {
  const engine = useEngine();
  const [asked, setAsked] = useState<OnboardingSettings | null>(null);
  const finish = async () => {
    setAsked(null);
    await finishAndGo(engine, orgId);
    onClose();
  };
  const begin = useEffectEvent((settings: OnboardingSettings | null) => {
    if (settings?.enabled && settings.prompts.length > 0) setAsked(settings);
    else void finish();
  });
  useEffect(() => {
    let wanted = true;
    // The service knows whether questions are left that somebody has to answer.
    void fetchOnboarding(engine, orgId)
      .catch(() => null)
      .then((settings) => wanted && begin(settings));
    return () => {
      wanted = false;
    };
  }, [engine, orgId]);
  if (!asked) return null;
  return (
    <OnboardingQuestionsDialog
      orgId={orgId}
      settings={asked}
      onClose={onClose}
      onDone={() => void finish()}
    />
  );
}

/** Never fails: what went wrong is said, and the member can finish later. */
async function finishAndGo(engine: Engine, orgId: string): Promise<void> {
  try {
    const { startChannelId } = await finishOnboarding(engine, orgId);
    if (!startChannelId) return;
    // The member may have come into it only now.
    await reloadCommunityChannels(engine, orgId);
    navigateTo({ section: "home", conversationId: startChannelId });
  } catch (failure) {
    const isTooEarly = failure instanceof ApiError && failure.code === "rules_not_agreed";
    const text = isTooEarly
      ? "Agree to this community's rules first, then finish."
      : errorMessageOr(failure, "Couldn't finish onboarding.");
    engine.notice("error", say(text));
  }
}
