import { expect, test } from "vitest";
import { appReturnPage } from "./social-pages";

test.each([
  ["?as=anna.b", "--as &quot;anna.b&quot; "],
  ["", ""],
  ["?as=x%22%20%26%26%20reboot", ""],
])("the way back from %j names the window that waits, and nothing else", (search, options) => {
  const { body } = appReturnPage(
    "vantro://auth/callback#id=1&receipt=2",
    new URL(search, "http://127.0.0.1"),
  );
  expect(String(body)).toContain(`-- ${options}&quot;vantro://auth/callback#id=1&amp;receipt=2&quot;</code>`);
});
