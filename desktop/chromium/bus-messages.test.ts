/*
 * Holds the packer to one fixed greeting, byte for byte, and then the packer and unpacker to each
 * other: a body of nested values goes in and must come out equal. Input that is cut off must give
 * null, and a signature that can't be used must throw.
 */
import { expect, test } from "vitest";
import { KIND, packMessage, unpackMessage } from "./bus-messages";

/** With which every program greets the bus. */
const HELLO = [
  "6c01000100000000010000006d00000001016f00150000002f6f72672f667265656465736b746f702f4442757300000002017300",
  "140000006f72672e667265656465736b746f702e4442757300000000030173000500000048656c6c6f00000006017300140000006f",
  "72672e667265656465736b746f702e4442757300000000",
].join("");

test("a message has the bytes that the bus expects", () => {
  const name = "org.freedesktop.DBus";
  const path = "/org/freedesktop/DBus";
  const hello = { kind: KIND.call, path, face: name, member: "Hello", destination: name };
  const bytes = packMessage(hello, 1);
  expect(bytes.toString("hex")).toBe(HELLO);
  expect(unpackMessage(bytes)).toEqual({ message: { ...hello, body: [] }, length: bytes.length });
});

test("whatever is in a message comes out of it, and not before it is whole", () => {
  const signature = "yasua{sv}(ss)aas";
  const body = [3, ["é", ""], 4_000_000_000, [["a", ["u", 1]]], ["b", "c"], [[], ["d"]]];
  const bytes = packMessage({ kind: KIND.signal, signature, body }, 9);
  // 15 bytes are one short of the fixed head; 16 hold the lengths but nothing that they announce.
  for (const length of [0, 15, 16, bytes.length - 1])
    expect(unpackMessage(bytes.subarray(0, length))).toBeNull();
  expect(unpackMessage(Buffer.concat([bytes, bytes]))?.message.body).toEqual(body);
});

// "a" and "(s" run out of letters while they are split; "z" and the ")" of "s)" are split off but
// have no alignment.
test.each(["a", "(s", "z", "s)"])("the signature %j is refused", (signature) => {
  expect(() => packMessage({ kind: KIND.call, signature, body: ["x"] }, 1)).toThrow("has no type");
});
