/*
 * Condenses a node's parameters to the short line on its card. The values are untyped, so the
 * named cases pass them through `asText`, which turns missing ones into empty text.
 */
import { cut, type FlowNode } from '@pelmoria/contract'

const SHOWN_TEXT = 60

const asText = (value: unknown): string => (value === undefined || value === null ? '' : String(value))
const joined = (parts: unknown[]): string => parts.map(asText).filter(Boolean).join(' · ')

/** What a node does, in one line. */
export const summaryOf = ({ kind, params, model }: FlowNode): string => {
  const { text, quality, size, aspect_ratio, path, name, shapes, source = 'shapes' } = params
  switch (kind) {
    case 'prompt':
    case 'text':
      return cut(asText(text), SHOWN_TEXT)
    case 'generate':
      // Model "a/b" with quality "low" and no size but ratio "1:1" gives "b · low · 1:1". Without
      // a model, that part is dropped.
      return joined([model?.split('/')[1], quality, size || aspect_ratio])
    case 'input':
      return asText(path)
    case 'output':
      return asText(name)
    case 'mask':
      // Two shapes give "shapes 2".
      return source === 'shapes' && Array.isArray(shapes) ? `shapes ${shapes.length}` : asText(source)
    default:
      return Object.entries(params)
        .map(([key, value]) => `${key} ${typeof value === 'object' && value !== null ? '…' : value}`)
        .join(' · ')
  }
}
