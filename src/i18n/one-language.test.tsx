/*
 * Checks that English sentences from the rules, the service and the sign-in errors can be said in
 * Bengali and Chinese, and that the parts which dialogs share speak like the dialog around them.
 * Both sentence tables are loaded before the first test, because `say` is synchronous and never
 * fetches one itself. Tests then switch the language through the preferences, which are reset
 * after each of them.
 */
import { cleanup, render, screen } from "@testing-library/react";
import { afterEach, beforeAll, describe, expect, test } from "vitest";
import { validateDisplayName, validateEmail, validatePassword } from "../../contract/accounts/account-rules";
import { nameProblem } from "../../contract/accounts/name-rules";
import { request } from "../../service/testing/client";
import { authErrorText } from "../application/account/auth-error-text";
import { servePage } from "../application/account/testing/served-page";
import { ApiError } from "../application/api/api";
import { resetPreferences, updatePreferences } from "../application/preferences/prefs";
import { ModalDialog } from "../application/ui/dialogs/dialog";
import { CancelButton } from "../application/ui/dialogs/leaving-dialogs";
import { QuestionDialog } from "../application/ui/dialogs/question";
import { ErrorBanner } from "../application/ui/forms/forms";
import { sentences as bengali } from "./catalog/bn";
import { sentences as chinese } from "./catalog/zh-cn";
import { loadLanguage, say } from "./text";

const page = servePage();

afterEach(() => {
  cleanup();
  resetPreferences();
});

beforeAll(() => Promise.all([loadLanguage("bn"), loadLanguage("zh-CN")]));

/**
 * The error's own message is empty, so a sentence has to come from the status, the code and the
 * waiting time.
 */
const failure = (status: number, code: string, retryAfterMs?: number) =>
  authErrorText(new ApiError(status, code, "", { retryAfterMs }));

/**
 * Returns the service's own wording of a refusal. The status check stops an accepted request from
 * being read as one.
 */
async function refusal(path: string, body: object): Promise<string> {
  const { status, body: answer } = await request(page.service.origin, `POST /v2/auth/${path}`, body);
  expect(status).toBeGreaterThanOrEqual(400);
  return answer.error.message;
}

const NOBODY = { email: "nobody@example.test", password: "nobody was here" };

describe("what stops somebody is said in their language:", () => {
  // Each cause is a function, so that it runs inside its test and not while the table is being
  // collected.
  test.each<[string, () => string | null | Promise<string>]>([
    ["no address", () => validateEmail("")],
    ["half an address", () => validateEmail("ada@")],
    ["no name", () => validateDisplayName(" ")],
    ["a long name", () => validateDisplayName("a".repeat(81))],
    ["a name that turns the text around", () => nameProblem("ad\u202ea")],
    ["a name that nobody sees", () => nameProblem("\u3164")],
    ["a short password", () => validatePassword("short", "")],
    ["a long password", () => validatePassword("a".repeat(129), "")],
    ["the address as a password", () => validatePassword("ada@example.test", "ada@example.test")],
    ["many attempts", () => failure(429, "rate_limited")],
    ["many attempts, for a while", () => failure(429, "rate_limited", 30_000)],
    ["many attempts, for a minute", () => failure(429, "rate_limited", 60_000)],
    ["many attempts, for longer", () => failure(429, "rate_limited", 15 * 60_000)],
    ["an old server", () => failure(404, "http")],
    ["an unknown failure", () => authErrorText(new Error("x"))],
    ["a wrong password", () => refusal("login", { ...NOBODY, deviceName: "Laptop" })],
    ["a wrong code", () => refusal("email/verify", { ...NOBODY, code: "123456" })],
  ])("%s", async (_, cause) => {
    // Null means that a rule found nothing wrong. It turns into an empty string here, which the
    // next check rejects.
    const sentence = (await cause()) ?? "";
    expect(sentence).not.toBe("");
    // This has to stand before the loop: no language has been chosen yet, and the sentence must
    // come back unchanged.
    expect(say(sentence)).toBe(sentence);
    for (const language of ["bn", "zh-CN"] as const) {
      // A sentence without a translation would come back from `say` in English, and its Latin
      // letters would fail the match.
      updatePreferences({ language });
      // Of the Latin letters, only those of the example and of names are left.
      expect(say(sentence).replace(/you@example\.com|Vantro/g, "")).toMatch(/^[^a-z]+$/i);
    }
  });
});

test("numbers and waiting times are in their places", () => {
  // 15 * 60_000 ms are 15 minutes. The English sentence is made once and then said in both
  // languages.
  const wait = failure(429, "rate_limited", 15 * 60_000);
  updatePreferences({ language: "bn" });
  expect(say("Use at least 10 characters.")).toBe("অন্তত ১০টি অক্ষর ব্যবহার করুন।");
  expect(say(wait)).toBe("অনেকবার চেষ্টা করা হয়েছে। ১৫ মিনিট পরে আবার চেষ্টা করুন।");
  updatePreferences({ language: "zh-CN" });
  expect(say(wait)).toBe("尝试次数过多。请等 15 分钟再试。");
  // The quoted part is filled in as it stands. Neither `{n}` nor `$&` is expanded, because the
  // filled text isn't scanned again and the replacement is a function.
  expect(say('Answer "{n} $& (or not?)"')).toBe("请回答“{n} $& (or not?)”");
  // No pattern fits this sentence, so it stays English.
  expect(say("Ada has left.")).toBe("Ada has left.");
});

test("every translated sentence has the placeholders of the English one", () => {
  // Sorted, because a translation may need its placeholders in another order. Repeated ones count
  // each time.
  const placeholders = (text: string) => text.match(/\{\w+\}/g)?.sort() ?? [];
  for (const sentences of [bengali, chinese]) {
    for (const [english, own] of Object.entries(sentences))
      expect(placeholders(own)).toEqual(placeholders(english));
  }
});

test("a question in English can be left in English", () => {
  updatePreferences({ language: "zh-CN" });
  const question = { title: "Leave Makers?", confirm: "Leave" };
  render(<QuestionDialog {...question} onAgree={() => {}} onClose={() => {}} />);
  // `getByRole` throws when there is no such button, so the lookup is itself the check.
  screen.getByRole("button", { name: "Cancel" });
});

test.each([
  [true, ["关闭", "取消", "邮箱和密码不匹配。"]],
  [false, ["Close", "Cancel", "That email and password don't match."]],
])("what dialogs share speaks like the dialog around it (translated: %s)", (isTranslated, words) => {
  // The preference is Chinese in both cases, so only `isTranslated` can make the difference.
  updatePreferences({ language: "zh-CN" });
  render(
    <ModalDialog title="x" isTranslated={isTranslated} footer={<CancelButton />} onClose={() => {}}>
      <ErrorBanner text="That email and password don't match." />
    </ModalDialog>,
  );
  // A button with an `aria-label` is read by that, others by their text. The order is that of the
  // document: close, then cancel.
  const names = screen
    .getAllByRole("button")
    .map((button) => button.getAttribute("aria-label") ?? button.textContent);
  expect([...names, screen.getByRole("alert").textContent]).toEqual(words);
});
