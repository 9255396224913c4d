/** What holds of tickets and of the panels from which members open them. */
import { isVisibleText } from "../text/visible-text";

export const TICKETS_LIMITS = { panels: 10, open: 10, about: 300, panelName: 40, welcome: 500 } as const;

interface CheckedPanel {
  name: string;
  postChannelId: string | null;
  welcomeMessage?: string | null;
}

const lengthOf = (text: string) => [...text.trim()].length;

/** The first problem. Without a limit there may be as many panels as there are. */
export function validateTicketPanels(panels: readonly CheckedPanel[], limit?: number): string | null {
  if (limit !== undefined && panels.length > limit) return `A community has ${limit} panels at most.`;
  const problems = panels.map((panel, at) => panelProblem(panel, at + 1));
  return problems.find((problem) => problem !== null) ?? null;
}

function panelProblem(panel: CheckedPanel, number: number): string | null {
  const { name, postChannelId, welcomeMessage } = panel;
  const { panelName, welcome } = TICKETS_LIMITS;
  if (!isVisibleText(name)) return `Panel ${number} needs a name.`;
  if (lengthOf(name) > panelName) return `Panel ${number}: keep the name to ${panelName} characters.`;
  if (!postChannelId) return `Panel ${number}: pick the channel its message goes in.`;
  return lengthOf(welcomeMessage ?? "") > welcome
    ? `Panel ${number}: keep the welcome line to ${welcome} characters.`
    : null;
}

/** The service names them so. */
export function isTicketChannelName(name: string | null | undefined): boolean {
  return /^ticket-\d+-/.test(name ?? "");
}
