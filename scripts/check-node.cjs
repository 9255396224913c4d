// @ts-check
/** Required before a command is read, for an old Node.js may not understand it. This file is plain enough for any. */
const { engines } = require("../package.json");

/**
 * @param {string} version
 * @param {string} wanted versions such as "^20.19.0 || >=24.0.0"
 */
function isWanted(version, wanted) {
  return wanted.split("||").some((range) => {
    const least = range.replace(/[^\d.]/g, "");
    const isOfLine = range.indexOf("^") < 0 || parseInt(version, 10) === parseInt(least, 10);
    return isOfLine && rank(version) >= rank(least);
  });
}

/** @param {string} version */
function rank(version) {
  return version.split(".").reduce((sum, part) => sum * 1000 + parseInt(part, 10), 0);
}

if (!isWanted(process.versions.node, engines.node)) {
  const versions = engines.node
    .replace(/\^(\d+)(\.\d+)\.0/g, "$1 (from $1$2 on)")
    .replace(/>=(\d+)\.0\.0/, "$1 and newer")
    .replace(/ \|\| /g, ", ");
  console.error(`Vantro runs on Node.js ${versions}. This is ${process.versions.node}.`);
  console.error("Install another one, from https://nodejs.org for instance, and start again.");
  process.exit(1);
}

module.exports = { isWanted };
