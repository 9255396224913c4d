/*
 * Checks that a request which fails for lack of space rejects with StorageFullError and its
 * readable message, whichever of the two DOMExceptions reports it.
 */
import { expect, test } from "vitest";
import { answerOf, StorageFullError } from "./database";

test.each([
  ["QuotaExceededError", "Encountered full disk while opening backing store for indexedDB.open."],
  ["UnknownError", "Connection is closing because of: IO error: 000003.log: FILE_ERROR_NO_SPACE"],
])("a full disk (%s) is told in words that help", async (name, message) => {
  const request = { error: new DOMException(message, name) } as IDBRequest;
  const answer = answerOf(request);
  // answerOf has set onerror by now; fired earlier, the event would reach no handler.
  request.onerror?.(new Event("error"));
  const failure = await answer.catch((error: unknown) => error);
  expect(failure).toBeInstanceOf(StorageFullError);
  expect(failure).toHaveProperty(
    "message",
    expect.stringMatching(/no room left on this computer.* Free some/),
  );
});
