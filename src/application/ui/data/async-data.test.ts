import { act, renderHook } from "@testing-library/react";
import { expect, test, vi } from "vitest";
import { useAsyncData } from "./async-data";

test("only the latest load is shown, and a failed one keeps what was there", async () => {
  const answers = new Map<string, { resolve: (data: string) => void; reject: (error: Error) => void }>();
  const load = vi.fn(
    (id: string) => new Promise<string>((resolve, reject) => answers.set(id, { resolve, reject })),
  );
  const { result, rerender } = renderHook(({ id }) => useAsyncData(() => load(id), [id]), {
    initialProps: { id: "a" },
  });
  rerender({ id: "b" });
  await act(async () => answers.get("b")?.resolve("B"));
  await act(async () => answers.get("a")?.resolve("A"));
  expect(result.current).toMatchObject({ data: "B", error: null, loading: false });

  const { reload } = result.current;
  act(reload);
  expect(result.current).toMatchObject({ data: "B", loading: true });
  await act(async () => answers.get("b")?.reject(new Error("socket hang up")));
  expect(result.current).toMatchObject({
    data: "B",
    error: "Couldn't load this. Try again.",
    loading: false,
    reload,
  });
  expect(load).toHaveBeenCalledTimes(3);
});
