/** Everything that is counted for a community, and can be limited. */
export const USAGE_METRIC_LABELS = {
  members: "Members (including guests)",
  "storage.bytes": "Stored file bytes",
  workflows: "Workflows",
  documents: "Documents",
  groups: "User groups",
  api_keys: "Active API keys",
  "webhooks.outgoing": "Outgoing webhooks",
  "integrations.installed": "Installed apps",
  "integrations.webhooks": "Incoming webhooks",
  "integrations.notifications": "App notifications in channels",
  "roles.custom": "Custom roles",
} as const;
