/** A service of its own for each test file, which the page under test reaches at its own origin, as in the app. */
import { afterAll, beforeAll } from "vitest";
import { startTestService, type TestService } from "../../../../service/testing/running";

declare global {
  interface Window {
    happyDOM?: { setURL(url: string): void };
  }
}

export function servePage(): { readonly service: TestService } {
  let service: TestService;
  beforeAll(async () => {
    service = await startTestService();
    window.happyDOM?.setURL(`${service.origin}/`);
  });
  afterAll(() => service.end());
  return {
    get service() {
      return service;
    },
  };
}
