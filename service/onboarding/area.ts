/** The first steps in a community: its rules, and the questions that lead people to their roles and channels. */
import { removeLater } from "../leftovers";
import { firstStepsTables } from "../rights/first-steps";
import type { Area } from "../service";
import { answerRoutes } from "./answers";
import { questionRoutes } from "./questions";
import { rulesRoutes } from "./rules";

export const onboardingArea: Area = {
  routes: [rulesRoutes, questionRoutes, answerRoutes],
  features: ["onboarding", "rules-channel"],
  forgetUser: (service, userId) => firstStepsTables(service).stepsOf.removeAll({ userId }),
  forgetOrg(service, orgId) {
    const { rules, questions, stepsIn } = firstStepsTables(service);
    rules.remove(orgId);
    questions.remove(orgId);
    removeLater(service, stepsIn, { orgId });
  },
};
