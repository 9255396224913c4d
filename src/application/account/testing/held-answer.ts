import { onTestFinished, vi } from "vitest";

/** Keeps the service's answers to one path from the page until the test lets them go. */
export function holdAnswers(path: string) {
  const ask = globalThis.fetch;
  let release = () => {};
  const released = new Promise<void>((resolve) => {
    release = resolve;
  });
  const held: Promise<unknown>[] = [];
  const requests = vi.spyOn(globalThis, "fetch").mockImplementation(async (...request) => {
    const answer = ask(...request);
    if (!String(request[0]).endsWith(path)) return answer;
    held.push(answer);
    await answer;
    await released;
    return answer;
  });
  const letGo = () => {
    release();
    requests.mockRestore();
  };
  // A test that gives up must not hold up the next ones.
  onTestFinished(letGo);
  return {
    /** Resolves once the service has answered and the page still waits. */
    isHeld: () => vi.waitUntil(() => held[0]),
    release: letGo,
  };
}
