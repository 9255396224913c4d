import { knownProvider, type LinkedAccountReturn } from "../../../contract/people/linked-account-providers";

const LONGEST_CODE = 40;

/** Reads the query of the address to which a provider sends the user back. */
export function parseLinkedAccountReturn(query: string): LinkedAccountReturn | null {
  const parameters = new URLSearchParams(query);
  const connected = knownProvider(parameters.get("connected"));
  if (connected) return { kind: "connected", provider: connected };
  const code = parameters.get("connectionError");
  if (!code) return null;
  const provider = knownProvider(parameters.get("provider"));
  return { kind: "error", provider, code: code.slice(0, LONGEST_CODE) };
}
