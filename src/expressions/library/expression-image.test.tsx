/*
 * Mounts a community emoji in an engine with canned answers and follows what stands on screen as
 * its surroundings change. One test swaps the answer for the community's list and forces a reload,
 * so that the picture gives way to text; the other flips the preference for animated emoji while
 * the component stays mounted.
 */
import { act, screen } from "@testing-library/react";
import { expect, test, vi } from "vitest";
import type { ServerInfo } from "../../../contract/server-info";
import { updatePreferences } from "../../application/preferences/prefs";
import { makeOrg } from "../../testing/records";
import { renderSignedIn } from "../../testing/signed-in";
import { CustomExpressionImage } from "./expression-image";
import { fetchCommunityExpressions } from "./expression-lists";

test("an emoji that its community removes turns into its name where it was sent", async () => {
  const emoji = (id: string) => ({ id, orgId: "o1", kind: "emoji", name: id, sha256: "", createdAt: 1 });
  const list = (...ids: string[]) => ({ expressions: ids.map(emoji) });
  const wave = <CustomExpressionImage id="wave" orgId="o1" name="wave" sha256="" />;
  // The membership and the server feature are both needed: without either the component gets no
  // list, and a removal would go unnoticed.
  const engine = await renderSignedIn(wave, {
    state: {
      orgs: [makeOrg("o1")],
      server: { features: ["community-expressions"] } as unknown as ServerInfo,
    },
    answers: {
      "GET /v1/orgs/o1/expressions": list("wave", "pot"),
      "GET /v1/expressions/wave/image": () => new Response(new Uint8Array([1, 2, 3])),
    },
  });
  await screen.findByRole("img", { name: ":wave:" });
  // Changing the answer alone does nothing on screen; the forced fetch after it replaces the
  // cached list that the component reads.
  engine.answers["GET /v1/orgs/o1/expressions"] = list("pot");
  await fetchCommunityExpressions(engine, "o1", true);
  await screen.findByText(":wave:");
  expect(screen.queryByRole("img")).toBeNull();
});

test("it stays still where animated emoji do", async () => {
  updatePreferences({ animatedEmoji: false });
  const answers = { "GET /v1/expressions/wave/image": () => new Response(new Uint8Array([1, 2, 3])) };
  await renderSignedIn(<CustomExpressionImage id="wave" name="wave" sha256="" sticker />, { answers });
  await vi.waitFor(() => expect(document.querySelector("canvas")).toBeTruthy());
  act(() => updatePreferences({ animatedEmoji: true }));
  await screen.findByRole("img", { name: ":wave:" });
  expect(document.querySelector("canvas")).toBeNull();
});
