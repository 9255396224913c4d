import { newPerson } from "../../../../service/testing/people";
import type { TestService } from "../../../../service/testing/running";
import { login } from "../../api/account-sign-in-api";
import { ApiClient } from "../../api/api";
import { addDeviceWithSeed } from "../keys/enrolment";
import { SetupGrantSession } from "../setup-session";

/** A new person, who has just signed in on this browser and set it up. Nothing is stored yet. */
export async function newDeviceHere(service: TestService, name: string) {
  const person = await newPerson(service, name);
  const grant = await login({ api: new ApiClient("") }, person.email, person.password, "Laptop");
  const session = new SetupGrantSession("", grant);
  const seed = new Uint8Array(person.seed);
  const { device } = await addDeviceWithSeed(session, grant.account, seed, "Laptop");
  return { person, device, grant };
}
