// biome-ignore lint/suspicious/noControlCharactersInRegex: XML cannot hold these
const FORBIDDEN = /[\u0000-\u0008\u000b\u000c\u000e-\u001f\ufffe\uffff]/g

export const withoutForbidden = (text: string): string => text.replace(FORBIDDEN, '')

export const esc = (text: string): string =>
  withoutForbidden(text)
    .replaceAll('&', '&amp;')
    .replaceAll('<', '&lt;')
    .replaceAll('>', '&gt;')
    .replaceAll('"', '&quot;')

/** An element around XML content. Attributes without a value are left out. */
export const element = (
  name: string,
  attributes: Record<string, string | number | undefined> = {},
  ...content: (string | string[])[]
): string => {
  let tag = name
  for (const [key, value] of Object.entries(attributes))
    if (value !== undefined) tag += ` ${key}="${esc(String(value))}"`
  return content.length === 0 ? `<${tag}/>` : `<${tag}>${content.flat().join('')}</${name}>`
}
