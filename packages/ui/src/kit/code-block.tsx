import { type CSSProperties, memo, type ReactNode } from 'react'
import { classes } from './classes'
import { CopyButton } from './copy-button'

type Props = {
  code: string
  /** Heading above the code. */
  caption?: string
  /** Extra buttons before the copy button. */
  actions?: ReactNode
  className?: string
}

/** Code with wrapped lines. While the block scrolls past, its buttons stick `--sticky-top` below the upper edge. */
export const CodeBlock = ({ code, caption, actions, className }: Props) => (
  <div className={classes('code-block', className)}>
    <div>
      {caption && <div className="code-block-caption">{caption}</div>}
      <pre>
        <Lines code={code} />
      </pre>
    </div>
    <div className="code-block-actions">
      {actions}
      <CopyButton text={code} />
    </div>
  </div>
)

/** For longer code, one element per line would block the page. */
const MAX_LINES = 2000
const TAB = '  '

/** Hanging indent: the wrapped part of a line starts at that line's own indentation. */
const Lines = memo(({ code }: { code: string }) => {
  const lines = code.split(/(?<=\n)/)
  if (lines.length > MAX_LINES) return code
  return lines.map((line, index) => {
    const indent = /^[ \t]*/.exec(line)?.[0].replaceAll('\t', TAB).length
    return (
      // biome-ignore lint/suspicious/noArrayIndexKey: a line is known by its number
      <span key={index} style={indent ? ({ '--indent': `${indent}ch` } as CSSProperties) : undefined}>
        {line}
      </span>
    )
  })
})
