import { fieldsOf, type Request } from '../cloud/http'
import { parseMime, splitParts } from './mime'

/** The path segment after the segment `name`. */
export const idAfter = ({ path }: Request, name: string): string => {
  const segments = path.split('/')
  return decodeURIComponent(segments[segments.indexOf(name) + 1] ?? '')
}

/** Parses the two parts of a multipart upload. */
export const uploadOf = ({ bytes, headers }: Request) => {
  const [resource, media] = splitParts(bytes.toString('latin1'), headers['content-type'] ?? '').map(parseMime)
  if (!resource || !media) throw new Error('an upload has two parts')
  return { resource: fieldsOf(resource.data.toString()), media }
}
