/**
 * Types a server for tests that reads a request's body to its end before it calls the answer
 * function, which has to finish the response itself.
 */
export interface LoopbackRequest {
  method: string;
  path: string;
  headers: Record<string, string | undefined>;
  body: string;
}

export interface LoopbackResponse {
  writeHead(status: number, headers?: Record<string, string | number>): this;
  write(chunk: string): boolean;
  end(chunk?: string): this;
  destroy(): this;
}

export interface LoopbackServer {
  base: string;
  /** Every request so far, in the order of arrival. */
  requests: LoopbackRequest[];
}

export function startLoopbackServer(
  answer: (request: LoopbackRequest, response: LoopbackResponse) => void,
): Promise<LoopbackServer>;
