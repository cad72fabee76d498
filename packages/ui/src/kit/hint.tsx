import type { ComponentProps } from 'react'
import { tooltip } from './tooltip'

/** Words or a mark that do nothing, but have a tooltip which the keyboard must reach too. */
export const Hint = ({ text, ...rest }: ComponentProps<'span'> & { text: string }) => (
  // biome-ignore lint/a11y/noNoninteractiveTabindex: the focus shows the tooltip
  <span {...rest} {...tooltip(text)} tabIndex={0} />
)
