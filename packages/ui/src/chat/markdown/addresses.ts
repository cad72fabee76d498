/** A web address that names a host. */
export const isWebLink = (address: string) => /^https?:\/\/[^/\\]/i.test(address)

const INLINE_IMAGE = /^data:image\/(png|jpeg|webp);base64,[A-Za-z0-9+/]+=*$/

/** The address as it may stand in the page, or nothing: "href" names a link's target, "src" a picture's source. */
export const safeUrl = (address: string, key: string): string => {
  if (isWebLink(address)) return address
  const allowed = key === 'src' ? INLINE_IMAGE.test(address) : /^(mailto:|#)/i.test(address)
  return allowed ? address : ''
}
