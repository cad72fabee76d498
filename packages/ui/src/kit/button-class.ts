import { classes } from './classes'

export type ButtonVariant = 'primary' | 'secondary' | 'outline' | 'ghost' | 'danger'
export type ButtonSize = 'sm' | 'md' | 'lg' | 'xl'

/** The look of a button, for links and other elements too. Classes in `extra` win over the look's own. */
export const buttonClass = (variant: ButtonVariant = 'secondary', size: ButtonSize = 'md', extra?: string) =>
  classes('button', `button-${variant}`, `button-${size}`, extra)
