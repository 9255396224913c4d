/** Requests of a test to the running service, with the failure in sight. */
export interface Reply {
  status: number;
  /** Tests know what they asked for and look at single members. */
  // biome-ignore lint/suspicious/noExplicitAny: the tests' expectations are the check
  body: any;
  /** The error's code, for a refused request. */
  code: string | null;
  retryAfter: number | null;
}

export async function request(
  origin: string,
  route: string,
  body?: object | null,
  token?: string,
): Promise<Reply> {
  const [method = "", path = ""] = route.split(" ");
  const headers: Record<string, string> = { "content-type": "application/json" };
  if (token !== undefined) headers.authorization = `Bearer ${token}`;
  const text = body ? JSON.stringify(body) : undefined;
  const response = await fetch(origin + path, { method, headers, body: text });
  const answer = await response.json();
  const wait = response.headers.get("retry-after");
  return {
    status: response.status,
    body: answer,
    code: answer.error?.code ?? null,
    retryAfter: wait === null ? null : Number(wait),
  };
}
