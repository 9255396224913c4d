/** How much longer the client takes to read a page of messages than `JSON.parse` takes for the same text. */
import * as v from "valibot";
import { ServerMessage } from "../../contract/messages/message-records";
import { readAnswer } from "../application/api/api";
import { makeMessageRecords } from "./message-records";

const ROUNDS = 60;

export function readingRatio(): number {
  const text = JSON.stringify(makeMessageRecords());
  const schema = v.array(ServerMessage);
  const parsing: number[] = [];
  const reading: number[] = [];
  for (let round = 0; round < ROUNDS; round++) {
    parsing.push(timeOf(() => JSON.parse(text)));
    reading.push(timeOf(() => readAnswer(text, schema, 200)));
  }
  return median(reading) / median(parsing);
}

function timeOf(work: () => unknown): number {
  const started = performance.now();
  work();
  return performance.now() - started;
}

function median(values: number[]): number {
  return values.sort((one, other) => one - other)[Math.floor(values.length / 2)] ?? Number.NaN;
}
