/**
 * Who looks after the service. Whoever starts it names e-mail addresses, and each of them means the first account that
 * has it: it stays that account's wherever it moves, and the address's next owner is nobody but its next owner.
 */
import type { Service } from "../service";

interface AppointmentRecord {
  /** The address. */
  id: string;
  accountId: string;
}

type Appointing = Pick<Service, "store" | "accounts" | "administrators">;

export function appointedAccounts({ store, accounts, administrators }: Appointing): string[] {
  const appointments = store.table<AppointmentRecord>("administrators");
  return administrators.flatMap((email) => {
    const known = appointments.get(email);
    if (known) return known.accountId;
    const owner = accounts.listBy("email", email).find(({ verified }) => verified);
    return owner ? appointments.note({ id: email, accountId: owner.id }).accountId : [];
  });
}
