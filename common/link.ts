const WITH_SCHEME = /https?:\/\/[^\s<>"]+/gi;
const WITHOUT_SCHEME = /^([\w-]+\.)+[a-z]{2,}(:\d+)?([/?#]\S*)?$/i;
const MEETING =
  /^https?:\/\/([\w-]+\.)*(zoom\.us\/(j|s|w|my)\/|meet\.google\.com\/|teams\.(microsoft|live)\.com\/(l\/)?meet)/i;

/**
 * The web address in a text. If the text is a copied invitation, this is its meeting link, not one to a help page.
 * Adds a missing `https://`, without which a button in a mail doesn't work. Null if there is no address.
 */
export function findLink(text: string) {
  const links = text.match(WITH_SCHEME) ?? [];
  const written = links.find(link => MEETING.test(link)) ?? links[0] ?? text.trim();
  const link = written.replace(/[),.;]+$/, '');
  const address = WITHOUT_SCHEME.test(link) ? `https://${link}` : link;
  return /^https?:/i.test(address) && URL.canParse(address) ? address : null;
}
