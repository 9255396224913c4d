/** What a community asks of its members before they take part: to agree to its rules, and to finish its questions. */
import { ApiFailure } from "../failure";
import type { Service } from "../service";
import type { Capability } from "./capabilities";
import { refusal } from "./posting-rules";
import type { ConversationRecord } from "./records";
import type { Standing } from "./standing";

export interface Rule {
  id: string;
  title: string;
  description: string | null;
}

export interface RulesRecord {
  /** The community's. */
  id: string;
  /** Where they are read. */
  channelId: string | null;
  /** Members agree to them before they take part. */
  required: boolean;
  rules: readonly Rule[];
  updatedAt: number | null;
}

export interface GivenRole {
  id: string;
  /** What whoever chose the role held then. It isn't given any more once it holds something else. */
  within: readonly Capability[];
}

export interface QuestionOption {
  id: string;
  title: string;
  emoji: string | null;
  roles: readonly GivenRole[];
  channelIds: readonly string[];
}

export interface Question {
  id: string;
  title: string;
  /** It takes one answer only. */
  single: boolean;
  required: boolean;
  options: readonly QuestionOption[];
}

export interface QuestionsRecord {
  /** The community's. */
  id: string;
  enabled: boolean;
  prompts: readonly Question[];
  /** Whoever has joined since then takes part only after the questions; null where nobody has to. */
  requiredSince: number | null;
}

/** How far a member has come. */
export interface FirstStepsRecord {
  /** The community's and the user's. */
  id: string;
  orgId: string;
  userId: string;
  /** Whoever leaves and comes back begins anew. */
  joinedAt: number;
  agreedAt: number | null;
  /** The options that were chosen; null before the first answer. */
  answers: readonly string[] | null;
  answeredAt: number | null;
  finishedAt: number | null;
  /** What the answers gave and would take back: not what the member had before. */
  roleIds: readonly string[];
  channelIds: readonly string[];
}

export function firstStepsTables({ store }: Pick<Service, "store">) {
  const steps = store.largeTable<FirstStepsRecord>("first_steps");
  return {
    rules: store.table<RulesRecord>("community-rules"),
    questions: store.table<QuestionsRecord>("community-questions"),
    steps,
    stepsIn: steps.index("orgId"),
    stepsOf: steps.index("userId"),
  };
}

export function rulesOf(service: Pick<Service, "store">, orgId: string): RulesRecord {
  const none = { id: orgId, channelId: null, required: false, rules: [], updatedAt: null };
  return firstStepsTables(service).rules.get(orgId) ?? none;
}

export function questionsOf(service: Pick<Service, "store">, orgId: string): QuestionsRecord {
  const none = { id: orgId, enabled: false, prompts: [], requiredSince: null };
  return firstStepsTables(service).questions.get(orgId) ?? none;
}

export function stepsOf(service: Pick<Service, "store">, { org, member }: Standing): FirstStepsRecord {
  const { userId, joinedAt } = member;
  const id = `${org.id}:${userId}`;
  const known = firstStepsTables(service).steps.get(id);
  if (known?.joinedAt === joinedAt) return known;
  const nothing = { agreedAt: null, answers: null, answeredAt: null, finishedAt: null };
  return { id, orgId: org.id, userId, joinedAt, ...nothing, roleIds: [], channelIds: [] };
}

/** Whoever may write the rules and the questions isn't held up by them. */
const isAsked = ({ rights }: Standing) => !rights.has("workspace.edit");

export function mustAgree(service: Pick<Service, "store">, standing: Standing): boolean {
  const { required } = rulesOf(service, standing.org.id);
  return required && isAsked(standing) && stepsOf(service, standing).agreedAt === null;
}

/** Guests can't have roles, so nobody asks them which ones they want. */
export function mustFinish(service: Pick<Service, "store">, standing: Standing): boolean {
  const { enabled, requiredSince } = questionsOf(service, standing.org.id);
  const isMeant = enabled && requiredSince !== null && standing.member.joinedAt >= requiredSince;
  if (!isMeant || standing.role === "GUEST" || !isAsked(standing)) return false;
  return stepsOf(service, standing).finishedAt === null;
}

export function checkAgreed(service: Pick<Service, "store">, standing: Standing): void {
  if (!mustAgree(service, standing)) return;
  const details = { orgId: standing.org.id };
  throw new ApiFailure(403, "rules_not_agreed", "Agree to this community's rules first.", details);
}

/** For everything that others see or hear. */
export function checkFirstSteps(service: Pick<Service, "store">, standing: Standing | null): void {
  if (!standing) return;
  checkAgreed(service, standing);
  if (mustFinish(service, standing)) throw refusal("onboarding_not_finished");
}

export function isRulesChannel(
  service: Pick<Service, "store">,
  { id, orgId }: Pick<ConversationRecord, "id" | "orgId">,
): boolean {
  return orgId !== null && rulesOf(service, orgId).channelId === id;
}
