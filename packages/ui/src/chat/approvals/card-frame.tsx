import type { ReactNode } from 'react'

/** The common frame of approvals and questions. */
export const CardFrame = ({ label, children }: { label: string; children: ReactNode }) => (
  <section
    aria-label={label}
    className="flex flex-col gap-3 rounded-2xl border border-warning/40 bg-background p-4"
  >
    {children}
  </section>
)
