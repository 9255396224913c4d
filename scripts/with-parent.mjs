// @ts-check
/** Loaded into the app before all else: ends it when the program that started it is gone, in whatever way that ended. */
process.stdin.resume().on("close", () => process.kill(process.pid, "SIGTERM"));
