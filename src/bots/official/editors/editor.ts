import type { BotSettings, SetUpBot } from "../../../../contract/bots/official/bot-settings";

export interface BotCommunity {
  orgId: string;
  name: string;
  memberCount: number;
}

export interface EditorProps<Key extends SetUpBot> {
  settings: BotSettings[Key];
  change: (patch: Partial<BotSettings[Key]>) => void;
  community: BotCommunity;
  /** The bot is on. */
  enabled: boolean;
  /** There are changes that aren't saved yet. */
  isDirty: boolean;
}
