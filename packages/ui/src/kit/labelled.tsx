import type { ReactNode } from 'react'
import { classes } from './classes'

type Props = { label: string; className?: string; children: ReactNode }

/** A form's control under its label. */
export const Labelled = ({ label, className, children }: Props) => (
  // biome-ignore lint/a11y/noLabelWithoutControl: the control is among the children
  <label className={classes('flex min-w-0 flex-col gap-1', className)}>
    <span className="text-xs font-medium text-muted-foreground">{label}</span>
    {children}
  </label>
)
