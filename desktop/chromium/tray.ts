/** The host does without a tray icon when none can be made, and here none can. */
export class Tray {
  constructor(_icon: unknown) {
    throw new Error("This runtime has no way into the system tray");
  }
}
