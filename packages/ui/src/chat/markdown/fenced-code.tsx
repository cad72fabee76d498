import type { ExtraProps } from 'react-markdown'
import { CodeBlock } from '../../kit'
import { looksLikeCommand } from './looks-like-command'
import { RunButton } from './run-button'

/** A block of code, which the parser gives as a `code` element in a `pre`, with its language as a class. */
export const FencedCode = ({ pre }: { pre: ExtraProps['node'] }) => {
  const element = pre?.children.find((child) => child.type === 'element')
  const [text] = element?.children ?? []
  const code = text?.type === 'text' ? text.value.replace(/\n$/, '') : ''
  const named = /language-(.+)/.exec(String(element?.properties.className))?.[1]?.toLowerCase()
  const lang = named ?? (looksLikeCommand(code) ? 'sh' : '')
  return <CodeBlock code={code} actions={<RunButton code={code} lang={lang} />} />
}
