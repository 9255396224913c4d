import { Shield } from "lucide-react";
import type { MenuItem } from "../../application/ui/menus/menu";
import type { OverwriteTarget } from "../../community/permissions/overwrites-api";
import { PermissionsDialog } from "../../community/permissions/overwrites-editor";
import type { PanelPlace } from "../sidebar/community/place";

/** Who may do what in a channel or a category. */
export function permissionsEntry(
  title: string,
  target: OverwriteTarget,
  { orgId, show }: PanelPlace,
): MenuItem {
  return {
    label: "Permissions…",
    icon: Shield,
    onSelect: () =>
      show((onClose) => <PermissionsDialog title={title} orgId={orgId} target={target} onClose={onClose} />),
  };
}
