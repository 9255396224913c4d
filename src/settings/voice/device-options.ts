/** Devices as a list to choose from. The empty id stands for the system's default. */
export function withDefault(devices: readonly { deviceId: string; label: string }[]) {
  return [
    { value: "", label: "Default" },
    ...devices.map(({ deviceId, label }) => ({ value: deviceId, label })),
  ];
}
