/** What other areas ask of people. */
export { describePerson } from "./people/describe";
export { describeDevices } from "./people/devices";
