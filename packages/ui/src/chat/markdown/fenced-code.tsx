import type { ExtraProps } from 'react-markdown'
import { CodeBlock } from '../../kit'
import { looksLikeCommand } from './looks-like-command'
import { RunButton } from './run-button'

interface Code {
  code: string
  /** The language as written after the fence. */
  lang: string
}

/** Reads a code block from the parser's output: a `code` element in a `pre`, with the language as a class. */
export const codeOf = (pre: ExtraProps['node']): Code => {
  const element = pre?.children.find((child) => child.type === 'element')
  const [text] = element?.children ?? []
  return {
    code: text?.type === 'text' ? text.value.replace(/\n$/, '') : '',
    lang: /language-(.+)/.exec(String(element?.properties.className))?.[1] ?? '',
  }
}

export const FencedCode = ({ code, lang }: Code) => {
  const language = lang.toLowerCase() || (looksLikeCommand(code) ? 'sh' : '')
  return <CodeBlock code={code} actions={<RunButton code={code} lang={language} />} />
}
