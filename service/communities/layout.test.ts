import { expect, test } from "vitest";
import { newPerson } from "../testing/people";
import { serviceForFile } from "../testing/running";
import { ask, newCommunity } from "../testing/talk";

const service = await serviceForFile();
const ada = await newPerson(service, "Ada");

test("whoever sorts channels doesn't take back what somebody else has just moved or deleted", async () => {
  const { orgId } = await newCommunity(service, ada);
  const org = `/v1/orgs/${orgId}`;
  const newCategory = async (name: string): Promise<string> =>
    (await ask(service, ada, `POST ${org}/categories`, { name })).category.id;
  const [seeds, tools] = [await newCategory("Seeds"), await newCategory("Tools")];
  const newChannel = async (name: string): Promise<string> =>
    (await ask(service, ada, `POST ${org}/channels`, { name, kind: "PUBLIC", categoryId: seeds })).channel.id;
  const [beans, rakes, gone] = [
    await newChannel("beans"),
    await newChannel("rakes"),
    await newChannel("gone"),
  ];
  const peas = await newChannel("peas");
  const sort = (categoryId: string, from: string, ...ids: string[]) => {
    const channels = ids.map((id, position) => ({ id, categoryId, position, from }));
    return ask(service, ada, `PUT ${org}/layout`, { channels });
  };

  await sort(tools, seeds, rakes);
  await ask(service, ada, `DELETE /v1/conversations/${gone}`, { confirmName: "gone" });
  // This manager's page still shows all four where they were.
  await sort(seeds, seeds, peas, rakes, gone, beans);
  const { channels } = await ask(service, ada, `GET ${org}/channels`);
  const namesIn = (id: string) =>
    channels.flatMap((channel: { name: string; categoryId: string }) =>
      channel.categoryId === id ? [channel.name] : [],
    );
  expect([namesIn(seeds), namesIn(tools)]).toEqual([["peas", "beans"], ["rakes"]]);
});
