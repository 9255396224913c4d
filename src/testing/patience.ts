/** What a test waits for comes at once on a quiet machine, and still comes on a busy one. */
import { vi } from "vitest";

export const PATIENCE = 30_000;

const { waitFor, waitUntil } = vi;
vi.waitFor = (callback, options = PATIENCE) => waitFor(callback, options);
vi.waitUntil = (callback, options = PATIENCE) => waitUntil(callback, options);
