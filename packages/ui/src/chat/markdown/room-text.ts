import { createContext } from 'react'
import { type Node, text } from './tree'

export type LinkPiece = string | { url: string }

/** How text that other people wrote is rendered. */
export interface Untrusted {
  /** Separates a web address that has no Markdown syntax from the text after it. */
  cutLinks: (text: string) => LinkPiece[]
}

export const UntrustedContext = createContext<Untrusted | undefined>(undefined)

/** Markdown plug-in for other people's text: `cutLinks`, and not Markdown, decides where a bare address ends. */
export const roomText = (cutLinks: Untrusted['cutLinks']) => {
  const visit = (parent: Node): void => {
    parent.children &&= parent.children.flatMap((node) => {
      const pieces = node.type === 'link' && cutBare(node, cutLinks)
      if (!pieces) visit(node)
      return pieces || node
    })
  }
  return visit
}

const link = (url: string, shown = url): Node => ({ type: 'link', url, children: [text(shown)] })

/** Splits a link without Markdown syntax where `cutLinks` ends it. Null for any other link. */
const cutBare = ({ url, children = [] }: Node, cutLinks: Untrusted['cutLinks']): Node[] | null => {
  const written = children.length === 1 && children[0]?.type === 'text' ? children[0].value : undefined
  if (written === undefined) return null
  if (url === written && /^https?:\/\//i.test(written)) {
    return cutLinks(written).map((piece) => (typeof piece === 'string' ? text(piece) : link(piece.url)))
  }
  // The Markdown parser adds "http://" to an address that begins with "www.".
  if (url !== `http://${written}` || !/^www\./i.test(written)) return null
  const [first, ...rest] = cutLinks(url)
  if (typeof first !== 'object') return [text(written)]
  if (!/^http:\/\/www\.[^.]/i.test(first.url)) return null
  return [
    link(first.url, first.url.slice('http://'.length)),
    ...rest.map((piece) => text(typeof piece === 'string' ? piece : piece.url)),
  ]
}
