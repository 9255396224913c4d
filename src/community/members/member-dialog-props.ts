import type { MemberRecord } from "../org-records";

export interface MemberDialogProps {
  orgId: string;
  member: MemberRecord;
  onClose: () => void;
}
