/** Opens addresses with the programs that the user has chosen for them. */
import { spawn } from "node:child_process";
import type { Shell } from "electron";

/** An opener that is still there by then has become the browser itself. */
const OPENED_AFTER = 3_000;

export const shell: Pick<Shell, "openExternal"> = {
  openExternal(url) {
    return new Promise((resolve, reject) => {
      // Whole addresses begin with their scheme, so none is taken for an option.
      const address = new URL(url).href;
      const opener = spawn("xdg-open", [address], { stdio: "ignore", detached: true });
      const opened = setTimeout(resolve, OPENED_AFTER);
      opener.once("error", reject);
      opener.once("exit", (code) => {
        clearTimeout(opened);
        if (code === 0) resolve();
        else reject(new Error(`No program opened ${address}`));
      });
      opener.unref();
    });
  },
};
