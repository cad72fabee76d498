// Parses MIME messages the way Gmail does, and creates the ones that tests and the demo put into a mailbox.

export interface MimePart {
  headers: { name: string; value: string }[]
  /**
   * In lower case and without parameters such as the charset.
   */
  mimeType: string
  /**
   * Empty if the part has none. Other code treats a part with a filename as an attachment.
   */
  filename: string
  /** Decoded content. */
  data: Buffer
  /**
   * Empty for anything but a multipart.
   */
  parts: MimePart[]
}

/**
 * Ignores case and returns the first match, or an empty string if the header is missing.
 */
export const headerOf = ({ headers }: Pick<MimePart, 'headers'>, wanted: string): string =>
  headers.find(({ name }) => name.toLowerCase() === wanted.toLowerCase())?.value ?? ''

/**
 * Joins soft line breaks first, then turns each escape into one byte. Latin-1 keeps one character
 * per byte, so "=C3=A9" becomes the two bytes of "é" in UTF-8.
 */
const unquotePrintable = (text: string): Buffer =>
  Buffer.from(
    text
      .replace(/=\r?\n/g, '')
      .replace(/=([0-9A-F]{2})/gi, (_, hex) => String.fromCharCode(Number.parseInt(hex, 16))),
    'latin1',
  )

/**
 * Whitespace between adjacent encoded words is not part of the text, so it is removed before
 * decoding. In the Q form, an underscore stands for a space.
 */
const decodeWords = (value: string): string =>
  value
    .replace(/\?=\s+=\?/g, '?==?')
    .replace(/=\?([\w-]+)\?([BQ])\?([^?]*)\?=/gi, (_, charset: string, form: string, text: string) =>
      new TextDecoder(charset).decode(
        form.toUpperCase() === 'B'
          ? Buffer.from(text, 'base64')
          : unquotePrintable(text.replaceAll('_', ' ')),
      ),
    )

const parameter = (header: string, name: string): string => {
  // Accepts quoted and bare values. Quotes are needed for values with spaces or semicolons.
  const found = new RegExp(`;\\s*${name}=(?:"([^"]*)"|([^;\\s]*))`, 'i').exec(header)
  return found?.[1] ?? found?.[2] ?? ''
}

/** Reads header bytes above 127 as Latin-1, as Gmail does. */
export const parseMime = (bytes: Buffer): MimePart => {
  const text = bytes.toString('latin1')
  // The first empty line ends the headers. If the text starts with one, there are no headers; if
  // there is none, everything is read as headers and the body is empty.
  const gap = /(^|\r?\n)\r?\n/.exec(text)
  const body = gap ? text.slice(gap.index + gap[0].length) : ''
  const headers = text
    .slice(0, gap?.index)
    .replace(/\r?\n[ \t]+/g, ' ')
    .split(/\r?\n/)
    .filter((line) => line.includes(':'))
    .map((line) => {
      // Splits at the first colon only, so "Subject: Re: Lunch" keeps "Re: Lunch" as its value.
      const colon = line.indexOf(':')
      return { name: line.slice(0, colon), value: decodeWords(line.slice(colon + 1).trim()) }
    })
  const type = headerOf({ headers }, 'Content-Type') || 'text/plain'
  const mimeType = type.replace(/;.*/, '').trim().toLowerCase()
  const filename =
    parameter(headerOf({ headers }, 'Content-Disposition'), 'filename') || parameter(type, 'name')
  if (mimeType.startsWith('multipart/')) {
    return {
      headers,
      mimeType,
      filename,
      data: Buffer.alloc(0),
      parts: splitParts(body, type).map(parseMime),
    }
  }
  const encoding = headerOf({ headers }, 'Content-Transfer-Encoding').toLowerCase()
  // Undoes the transfer encoding but not the charset: the bytes stay in the charset that the part
  // declares.
  const data =
    encoding === 'quoted-printable'
      ? unquotePrintable(body)
      : Buffer.from(body, encoding === 'base64' ? 'base64' : 'latin1')
  return { headers, mimeType, filename, data, parts: [] }
}

/** Splits a multipart body, given as Latin-1, into its parts. */
export const splitParts = (body: string, contentType: string): Buffer[] =>
  `\n${body}`
    .split(`\n--${parameter(contentType, 'boundary')}`)
    .slice(1, -1)
    .map((part) => Buffer.from(part.replace(/^\r?\n/, '').replace(/\r$/, ''), 'latin1'))

/**
 * Goes depth-first, in message order. A multipart without parts counts as a leaf.
 */
export const leavesOf = (part: MimePart): MimePart[] =>
  part.parts.length > 0 ? part.parts.flatMap(leavesOf) : [part]

/**
 * Skips attached text files. Returns an empty string if the mail has only HTML.
 */
export const plainTextOf = (mail: MimePart): string =>
  leavesOf(mail)
    .find(({ mimeType, filename }) => mimeType === 'text/plain' && !filename)
    ?.data.toString() ?? ''

export interface MailFields {
  from?: string
  to?: string
  subject?: string
  text?: string
  html?: string
  /** Additional headers, such as "Reply-To". */
  headers?: Record<string, string>
  files?: { name: string; mimeType: string; data: string | Buffer }[]
}

/**
 * Encodes a run of non-ASCII words together with the spaces between them as one encoded word.
 * Separate encoded words would lose those spaces when decoded. Printable ASCII around the run
 * stays as it is.
 */
const encodeWords = (value: string): string =>
  value.replace(/[^ -~]+( +[^ -~]+)*/g, (words) => `=?UTF-8?B?${Buffer.from(words).toString('base64')}?=`)

/**
 * Base64 contains no hyphens, so the content can't be mistaken for a boundary line.
 */
const writeLeaf = (type: string, data: string | Buffer, ...headers: string[]): string =>
  [
    `Content-Type: ${type}`,
    ...headers,
    'Content-Transfer-Encoding: base64',
    '',
    Buffer.from(data).toString('base64'),
  ].join('\r\n')

/**
 * A single part is returned without a wrapper. The boundary is the kind itself, so an
 * "alternative" inside a "mixed" has a different one and is not cut when the outer body is split.
 */
const writeMultipart = (kind: string, parts: string[]): string =>
  parts.length === 1
    ? parts.join('')
    : [
        `Content-Type: multipart/${kind}; boundary=${kind}`,
        '',
        ...parts.flatMap((part) => [`--${kind}`, part]),
        `--${kind}--`,
      ].join('\r\n')

export const writeMime = ({ from, to, subject, text, html, headers, files = [] }: MailFields): string => {
  // A mail with neither text nor HTML gets an empty plain text part. Plain text comes before HTML.
  const bodies = [
    ...(text !== undefined || html === undefined ? [writeLeaf('text/plain; charset=UTF-8', text ?? '')] : []),
    ...(html === undefined ? [] : [writeLeaf('text/html; charset=UTF-8', html)]),
  ]
  const attached = files.map(({ name, mimeType, data }) =>
    writeLeaf(mimeType, data, `Content-Disposition: attachment; filename="${encodeWords(name)}"`),
  )
  // The body starts with its own Content-Type line, so it follows the mail's headers without an
  // empty line between them. Undefined fields produce no header.
  return [
    ...Object.entries({ From: from, To: to, Subject: subject, ...headers }).flatMap(([name, value]) =>
      value === undefined ? [] : `${name}: ${encodeWords(value)}`,
    ),
    writeMultipart('mixed', [writeMultipart('alternative', bodies), ...attached]),
  ].join('\r\n')
}
