/** Goes through the stand-in provider's page as a person would. */
export interface ProviderForm {
  email: string;
  name: string;
  decision?: "continue" | "cancel";
}

/** Gives the link by which the browser would return to the app. */
export async function visitProvider(authorizeUrl: string, form: ProviderForm): Promise<URL> {
  const offered = await (await fetch(authorizeUrl)).text();
  if (!offered.includes("<form")) throw new Error(`The provider showed no form: ${offered}`);
  const body = new URLSearchParams({ decision: "continue", ...form });
  const page = await (await fetch(authorizeUrl, { method: "POST", body })).text();
  const link = /href="(vantro:[^"]*)"/.exec(page)?.[1];
  if (!link) throw new Error(`The provider didn't lead back to the app: ${page}`);
  return new URL(link.replaceAll("&amp;", "&"));
}
