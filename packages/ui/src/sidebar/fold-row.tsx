import type { ComponentProps } from 'react'
import { classes, FoldMark } from '../kit'
import { Row, RowMain } from './row'

/** A row that shows and hides the rows below it. */
export const FoldRow = ({
  open,
  className,
  children,
  ...rest
}: ComponentProps<'button'> & { open: boolean }) => (
  <Row>
    <RowMain aria-expanded={open} {...rest} className={classes('text-muted-foreground', className)}>
      <FoldMark open={open} />
      {children}
    </RowMain>
  </Row>
)
