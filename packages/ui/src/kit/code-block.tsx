import { type CSSProperties, memo, type ReactNode } from 'react'
import { classes } from './classes'
import { CopyButton } from './copy-button'

type Props = {
  code: string
  /** Says what the code is, above it. */
  caption?: string
  /** Further buttons, before the one that copies. */
  actions?: ReactNode
  className?: string
}

/** Wrapped code. Its buttons stay in sight while the block is scrolled past, `--sticky-top` below the upper edge. */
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

/** Beyond this an element for each line would hold up the page. */
const MOST_LINES = 2000
const TAB = '  '

/** The wrapped rest of a line hangs below that line's own indentation. */
const Lines = memo(({ code }: { code: string }) => {
  const lines = code.split(/(?<=\n)/)
  if (lines.length > MOST_LINES) return code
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
