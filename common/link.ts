const WITH_SCHEME = /https?:\/\/[^\s<>"]+/gi;
const WITHOUT_SCHEME = /^([\w-]+\.)+[a-z]{2,}(:\d+)?([/?#]\S*)?$/i;
const MEETING =
  /^(https?:\/\/)?([\w-]+\.)*(zoom\.us\/(j|s|w|my)\/|meet\.google\.com\/|teams\.(microsoft|live)\.com\/(l\/)?meet)/i;

/**
 * The web address that a text is, or that it holds as a whole invitation does, among help pages and phone numbers;
 * null where there is none. One without `https://`, which would be a dead button in a mail, gets it.
 */
export function findLink(text: string) {
  const links = text.match(WITH_SCHEME) ?? [];
  const bare = text.split(/\s+/).find(word => MEETING.test(word)) ?? text.trim();
  const written = links.find(link => MEETING.test(link)) ?? links[0] ?? bare;
  const link = written.replace(/[),.;]+$/, '');
  const address = WITHOUT_SCHEME.test(link) ? `https://${link}` : link;
  return /^https?:/i.test(address) && URL.canParse(address) ? address : null;
}
