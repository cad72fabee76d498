/*
 * Walks an untyped tree once, depth first, and collects into one shared array the nodes that have
 * a role and a visible rectangle. Each node hands its path down to its children, so an unlisted
 * node can still appear in the paths below it.
 */
import { isRecord, type MirrorElement, text, texts } from '@pelmoria/contract'
import { readRect } from '../platform'

const MAX_ELEMENTS = 5000
const NAME_CHARS = 30
const PATH_SEGMENTS = 6

/** The elements of a snapshot's tree that take up room on the screen, in document order. */
export function elementsOf(tree: unknown): MirrorElement[] {
  const found: MirrorElement[] = []
  const walk = (node: unknown, parentPath: string[]) => {
    if (found.length >= MAX_ELEMENTS || !isRecord(node)) return
    const role = text(node.role)
    const name = text(node.name)?.trim()
    // Only the last six segments stay, so a deep path no longer starts at the root.
    const path = role ? [...parentPath, pathSegment(role, name)].slice(-PATH_SEGMENTS) : parentPath
    const bounds = readRect(node.bounds)
    const visible =
      bounds && bounds.width > 0 && bounds.height > 0 && !texts(node.states).includes('offscreen')
    if (role && role !== 'window' && visible) {
      found.push({ role, name: name || text(node.value)?.trim() || '', bounds, path: path.join(' > ') })
    }
    // Children are visited even if their parent was not listed.
    if (Array.isArray(node.children)) for (const child of node.children) walk(child, path)
  }
  walk(tree, [])
  return found
}

function pathSegment(role: string, name: string | undefined): string {
  if (!name) return role
  const letters = [...name]
  return `${role} "${letters.slice(0, NAME_CHARS).join('')}${letters.length > NAME_CHARS ? '…' : ''}"`
}
