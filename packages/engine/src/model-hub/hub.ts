// The addresses of the model hub, and its listing of a repository.
import type { Pin } from './pin'

const HUB = 'https://huggingface.co'

export const fileUrl = (repo: string, revision: string, file: string): string =>
  `${HUB}/${repo}/resolve/${revision}/${file.split('/').map(encodeURIComponent).join('/')}`

/** The repository's web page. */
export const repoPage = (repo: string): string => `${HUB}/${repo}`

export const repoUrl = (repo: string): string => `${HUB}/api/models/${repo}`

export const listingUrl = (repo: string, revision: string): string =>
  `${repoUrl(repo)}/tree/${revision}?recursive=true`

/** The files of a revision by their paths. */
export type Listing = Map<string, { size: number; pin: Pin }>

interface Item {
  path?: unknown
  size?: unknown
  oid?: unknown
  lfs?: { oid?: unknown } | null
}

/** The repository's current commit, from the hub's answer. */
export const readCommit = (answer: unknown): string | null => {
  const { sha } = Object(answer)
  return isHex(sha, 40) ? sha : null
}

const isHex = (value: unknown, digits: number): value is string =>
  typeof value === 'string' && value.length === digits && /^[0-9a-f]+$/.test(value)

/** The git id of a large file is the hash of its pointer file, not of its content. */
const pinOf = ({ oid, lfs }: Item): Pin | null => {
  if (lfs) return isHex(lfs.oid, 64) ? `sha256:${lfs.oid}` : null
  return isHex(oid, 40) ? `git:${oid}` : null
}

export const readListing = (answer: unknown): Listing => {
  const listing: Listing = new Map()
  for (const item of Array.isArray(answer) ? (answer as (Item | null)[]) : []) {
    const pin = item && pinOf(item)
    if (pin && typeof item.path === 'string' && typeof item.size === 'number')
      listing.set(item.path, { size: item.size, pin })
  }
  return listing
}
