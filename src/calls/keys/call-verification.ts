/**
 * The short code by which the people in a call compare its key. Every device works it out by itself, so the label, the
 * emoji and their order must never change.
 */
import { utf8 } from "../../../contract/crypto/bytes";
import { CALL_VERIFICATION_LABEL } from "../../../contract/crypto/labels";
import type { CallVerification } from "../call-state";

/** 64, so that six bits choose one. */
const EMOJI =
  "🦊 🐻 🐨 🐯 🐸 🐵 🐮 🦉 🦆 🐝 🐞 🐌 🐬 🦀 🐫 🦔 🌻 🌲 🍀 🌹 🍁 ☀️ ❄️ ⛄ 🌈 ⚡ 🌊 🍋 🍉 🍒 🥕 🧀 🥨 🍩 🍿 😀 😎 🤠 👽 👻 🧦 🧤 👒 👑 ✉️ ☎️ ✏️ 🔑 💎 🎈 🧸 📷 ✂️ 🔨 🧲 ✈️ 🚀 🚜 ⛵ 🚲 ⚽ 🎳 🎻 🥁".split(
    " ",
  );

export async function deriveCallVerification(key: string, callId: string): Promise<CallVerification> {
  const material = await crypto.subtle.importKey("raw", utf8(key), "HKDF", false, ["deriveBits"]);
  const algorithm = {
    name: "HKDF",
    hash: "SHA-256",
    salt: utf8(CALL_VERIFICATION_LABEL),
    info: utf8(callId),
  };
  const bits = new DataView(await crypto.subtle.deriveBits(algorithm, material, 64)).getBigUint64(0);
  const emoji = [58n, 52n, 46n, 40n].map((shift) => EMOJI[Number((bits >> shift) & 63n)] ?? "");
  const digits = String(((bits >> 4n) & 0xfffffn) % 1_000_000n).padStart(6, "0");
  return { emoji, digits: `${digits.slice(0, 3)} ${digits.slice(3)}` };
}
