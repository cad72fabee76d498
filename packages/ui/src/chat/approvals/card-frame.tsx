import type { ReactNode } from 'react'

/** The surface of everything that waits for the person. */
export const CardFrame = ({ label, children }: { label: string; children: ReactNode }) => (
  <section
    aria-label={label}
    className="flex flex-col gap-3 rounded-2xl border border-warning/40 bg-background p-4"
  >
    {children}
  </section>
)
