/** Changes the records of a service that isn't running. */
import { Store } from "../store/store";

export function editRecords(folder: string, edit: (store: Store) => void): void {
  const store = Store.open(folder);
  try {
    edit(store);
  } finally {
    store.close();
  }
}
