import path from 'node:path'
import { hasWebScheme, originOf, safeFileName } from '@pelmoria/contract'
import type { Download, PageHandle } from '../platform'

/** The numbers of the buttons that allow the download. */
const ONE = 1
const ALL = 2

interface DownloadGateDeps {
  /** `site` is null when the question must not offer to allow all files of the site. */
  ask(fileName: string, site: string | null): Promise<number>
  conversationOf(page: PageHandle): string | null
  dir(): string
  exists(path: string): boolean
}

/** A free path for the file: "name (1).ext" and so on when the name is taken. Throws when all these names are taken. */
export function freePath(dir: string, name: string, exists: (path: string) => boolean): string {
  const { name: stem, ext } = path.parse(name)
  for (let n = 0; n <= 999; n++) {
    const free = path.join(dir, n === 0 ? name : `${stem} (${n})${ext}`)
    if (!exists(free)) return free
  }
  throw new Error('every name for the file is taken')
}

/**
 * Returns the download handler. It asks the person about a file that is not allowed yet, saves an allowed file and
 * resolves with its path, or with null for a refused one. It rejects when the file cannot be saved.
 */
export function downloadGate({ ask, conversationOf, dir, exists }: DownloadGateDeps) {
  /** The sites whose files are all allowed. Each entry is a conversation's key and a site, joined by a line feed. */
  const allowances = new Set<string>()
  const reserved = new Set<string>()
  /**
   * Questions are asked one at a time: "allow all" also answers those that wait, and a page cannot fill the screen with
   * them.
   */
  let lastQuestion: Promise<unknown> = Promise.resolve()

  function askPermission({ own, page, origin, name }: Download): Promise<boolean> | true {
    if (own) return true // a file that one of our own pages has created
    const key = page && conversationOf(page)
    const site = key && origin && hasWebScheme(origin) && originOf(page.url()) === origin ? origin : null
    const allowance = `${key}\n${site}`
    if (allowances.has(allowance)) return true
    const allowed = lastQuestion.then(async () => {
      if (allowances.has(allowance)) return true
      const answer = await ask(name, site).catch(() => 0) // a failed question counts as a refusal
      if (answer !== ALL || !site) return answer === ONE
      allowances.add(allowance)
      return true
    })
    lastQuestion = allowed
    return allowed
  }

  return async (download: Download): Promise<string | null> => {
    if (!(await askPermission(download))) {
      download.cancel()
      return null
    }
    let target = ''
    try {
      target = freePath(dir(), safeFileName(download.name), (one) => reserved.has(one) || exists(one))
      reserved.add(target)
      await download.saveAs(target)
      return target
    } catch (error) {
      download.cancel()
      throw error
    } finally {
      reserved.delete(target)
    }
  }
}
