const UUID = /^[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}$/;

/** In lower case, as the database writes it; null if it is no UUID. */
export function readUuid(text: string) {
  const id = text.trim().toLowerCase();
  return UUID.test(id) ? id : null;
}
