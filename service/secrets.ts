/** Random ids, tokens and codes, and the digests that stand for them in the store. */
import { createHash, randomBytes, randomInt, timingSafeEqual } from "node:crypto";

/** Without the symbols that people confuse: I, L, O, 0 and 1. */
const READABLE = "ABCDEFGHJKMNPQRSTUVWXYZ23456789";

export function newId(kind: string): string {
  return `${kind}_${randomBytes(12).toString("hex")}`;
}

/** 43 characters of base64url. */
export function newToken(): string {
  return randomBytes(32).toString("base64url");
}

export function readableCode(length: number): string {
  return Array.from({ length }, () => READABLE[randomInt(READABLE.length)]).join("");
}

/** As people read and type it best. */
export function inGroups(code: string): string {
  return (code.match(/.{4}/g) ?? []).join("-");
}

export function digitCode(): string {
  return String(randomInt(1_000_000)).padStart(6, "0");
}

export function digest(secret: string): string {
  return createHash("sha256").update(secret).digest("base64url");
}

export function matchesDigest(secret: string, expected: string): boolean {
  return timingSafeEqual(Buffer.from(digest(secret)), Buffer.from(expected));
}

/** The form in which a typed code is compared: people add spaces and dashes, or type small letters. */
export function bareCode(typed: string): string {
  return typed.toUpperCase().replace(/[\s-]/g, "");
}
