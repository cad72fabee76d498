/*
 * Turns a tool server's loosely shaped answer into a view that the chat can show. It picks an HTML
 * page, checks its size, and reduces the requested origins to those that `appOrigins` accepts.
 */
import {
  type AppCsp,
  type AppView,
  appOrigins,
  type Fields,
  fields,
  records,
  text,
  texts,
} from '@pelmoria/contract'
import { APPS_HOST_COPY } from './texts'

const VIEW_MAX_BYTES = 2 * 1024 * 1024

/** Reads the view at `uri` from a server's answer to "resources/read". */
export const viewOf = (answer: unknown, uri: string): AppView => {
  const { contents, result, _meta } = fields(answer)
  // The contents may stand at the top or inside `result`.
  const pages = records(Array.isArray(contents) ? contents : fields(result).contents).filter(isHtml)
  // A page without the asked address still serves if no other matches.
  const page = pages.find((one) => one.uri === uri) ?? pages[0]
  const html = page && (text(page.text) ?? decoded(page.blob))
  if (!html) throw new Error(APPS_HOST_COPY.noView)
  // Counts bytes, not characters, since Korean text takes 3 bytes a syllable.
  if (Buffer.byteLength(html) > VIEW_MAX_BYTES) throw new Error(APPS_HOST_COPY.tooBig)
  // The page's own `_meta` replaces the answer's entirely; they are not merged.
  const ui = fields(fields(page._meta ?? _meta).ui)
  return { uri, html, csp: cspOf(fields(ui.csp)), prefersBorder: ui.prefersBorder !== false }
}

/** The MIME type is optional; without one the page counts as HTML. */
const isHtml = ({ mimeType }: Fields): boolean =>
  typeof mimeType !== 'string' || /^text\/html/i.test(mimeType)

const decoded = (blob: unknown): string => Buffer.from(text(blob) ?? '', 'base64').toString()

const cspOf = ({ connectDomains, resourceDomains, frameDomains, baseUriDomains }: Fields): AppCsp => ({
  connectDomains: originsOf(connectDomains),
  resourceDomains: originsOf(resourceDomains),
  frameDomains: originsOf(frameDomains),
  baseUriDomains: originsOf(baseUriDomains),
})

const originsOf = (list: unknown): string[] =>
  appOrigins(texts(list).map((origin) => origin.trim().toLowerCase().replace(/\/$/, '')))
