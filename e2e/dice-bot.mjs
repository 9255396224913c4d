// @ts-check
/** A bot as a member would write it in an evening: it knows nothing but its token and the service's address. */
const { API, TOKEN } = process.env;

/**
 * @param {string} method
 * @param {string} path
 * @param {object} [body]
 */
async function ask(method, path, body) {
  const headers = { Authorization: `Bot ${TOKEN}`, "Content-Type": "application/json" };
  const response = await fetch(`${API}/v2/bot/${path}`, { method, headers, body: JSON.stringify(body) });
  const answer = await response.json();
  if (!response.ok) throw new Error(answer.error.message);
  return answer;
}

const sides = { name: "sides", description: "How many", type: "number", required: false };
await ask("PUT", "commands", {
  commands: [
    { name: "roll", description: "Rolls a die for everybody", options: [sides] },
    { name: "secret", description: "Rolls a die for you alone", options: [] },
  ],
});

for (;;) {
  const { interactions } = await ask("GET", "interactions?wait=25");
  for (const { id, command, options, user, channelId } of interactions) {
    const rolled = 1 + Math.floor(Math.random() * (options.sides ?? 6));
    const content = `${user.displayName} rolled ${rolled} of ${options.sides ?? 6}`;
    await ask("POST", `interactions/${id}/reply`, { content, private: command === "secret" });
    // Nobody has asked for this one.
    if (command === "roll") setTimeout(ask, 1000, "POST", "messages", { channelId, content: "Who is next?" });
  }
}
