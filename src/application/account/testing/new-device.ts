import { newPerson } from "../../../../service/testing/people";
import type { TestService } from "../../../../service/testing/running";
import { AccountApi } from "../../api/account-api";
import { addDeviceWithSeed } from "../enrolment";
import { SetupGrantSession } from "../setup-session";

/** A new person, who has just signed in on this browser and set it up. Nothing is stored yet. */
export async function newDeviceHere(service: TestService, name: string) {
  const person = await newPerson(service, name);
  const grant = await AccountApi.anonymous("").login(person.email, person.password, "Laptop");
  const { accounts } = new SetupGrantSession("", grant);
  const seed = new Uint8Array(person.seed);
  const { device } = await addDeviceWithSeed(accounts, grant.account, seed, "Laptop");
  return { person, device, grant };
}
