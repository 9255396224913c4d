/*
 * Draws the component, paints its path into a buffer of pixels and lets a QR decoder read that, so
 * what counts is what a scan yields and not how the SVG is written.
 */
import { render, screen } from "@testing-library/react";
import decodeQR from "qr/decode.js";
import { expect, it } from "vitest";
import { QrCode } from "./qr-code";

const PIXELS = 4;

/** The drawing as a camera would see it. */
function photographed(svg: Element) {
  const modules = Number(svg.getAttribute("viewBox")?.split(" ")[2]);
  const side = modules * PIXELS;
  const data = new Uint8Array(side * side * 4).fill(255);
  for (const [, x, y] of svg
    .querySelector("path")
    ?.getAttribute("d")
    ?.matchAll(/M(\d+) (\d+)/g) ?? []) {
    // One counter walks the module's square: pixel 6 of 16 lies at column 6 % 4 = 2, row 1.
    for (let pixel = 0; pixel < PIXELS * PIXELS; pixel++) {
      const column = Number(x) * PIXELS + (pixel % PIXELS);
      const row = Number(y) * PIXELS + Math.floor(pixel / PIXELS);
      // The fourth byte stays 255, so the pixel becomes opaque black.
      data.fill(0, (row * side + column) * 4, (row * side + column) * 4 + 3);
    }
  }
  return { width: side, height: side, data };
}

it("leads whoever scans it to the invitation", () => {
  const link = "https://app.vantro.example/invite/ABCD-EFGH-JKMN";
  render(<QrCode text={link} label="QR code" />);
  expect(decodeQR(photographed(screen.getByRole("img", { name: "QR code" })))).toBe(link);
});
