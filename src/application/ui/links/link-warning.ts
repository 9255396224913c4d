/** What to tell of an address before somebody follows it. */

const IPV4_HOST_PATTERN = /^\d{1,3}(?:\.\d{1,3}){3}$/;
/** Honest names are shorter; a long one can push its end out of sight. */
const LINK_DOT_LIMIT = 5;

/** The website of an address, as people know it. */
export function displayHostname(address: string): string | null {
  return linkHost(address)?.replace(/^www\./, "") || null;
}

export function linkHost(address: string): string | null {
  return URL.parse(address)?.hostname.toLowerCase() || null;
}

/** Of several reasons to be careful, the gravest. */
export function linkWarning(address: string): string | null {
  const url = URL.parse(address);
  if (!url) return "This address can't be read.";
  const host = linkHost(address);
  if (!host) return "This address has no website name.";
  if (url.username || url.password) {
    return `The address hides its real destination before “@”. It goes to ${displayHostname(address) ?? host}.`;
  }
  const labels = host.split(".");
  if (labels.some((label) => label.startsWith("xn--"))) {
    return `The address uses letters from other alphabets that can look like familiar ones: ${host}.`;
  }
  if (IPV4_HOST_PATTERN.test(host) || host.startsWith("[")) {
    return "The address is a bare IP number, not a website name.";
  }
  if (url.protocol === "http:") {
    return "This link isn't encrypted (http): the network can see and change what you load.";
  }
  if (labels.length > LINK_DOT_LIMIT) {
    const last = labels.slice(-2).join(".");
    return `The address has an unusually long chain of names: check the end of it, ${last}.`;
  }
  return null;
}

/** For a link whose words show something else than its address. */
export function maskedLinkWarning(address: string): string {
  return `The link's text doesn't show where it goes. It goes to ${displayHostname(address) ?? address}.`;
}
