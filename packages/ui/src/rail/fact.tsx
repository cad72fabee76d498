import type { ReactNode } from 'react'

/** A value under a small heading. */
export const Fact = ({ name, children }: { name: string; children: ReactNode }) => (
  <section>
    <h3 className="text-xs text-muted-foreground">{name}</h3>
    <div className="mt-1">{children}</div>
  </section>
)
