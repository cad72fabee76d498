import type { ComponentProps } from 'react'
import { ChevronRightIcon, classes } from '../kit'
import { Row, RowMain } from './row'

/** A quiet line of the list that shows and hides what stands below it. */
export const FoldRow = ({ open, children, ...rest }: ComponentProps<'button'> & { open: boolean }) => (
  <Row>
    <RowMain aria-expanded={open} {...rest} className="pl-8.5 text-muted-foreground">
      <ChevronRightIcon size={14} className={classes('shrink-0 transition-transform', open && 'rotate-90')} />
      {children}
    </RowMain>
  </Row>
)
