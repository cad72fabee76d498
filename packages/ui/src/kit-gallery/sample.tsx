import type { ReactNode } from 'react'
import { surfaceClass } from '../kit'

/** One card of the gallery. */
export const Sample = ({ title, children }: { title: string; children: ReactNode }) => (
  <section aria-label={title} className={surfaceClass('p-5')}>
    <h2 className="mb-4 text-lg font-semibold">{title}</h2>
    <div className="flex flex-col gap-4">{children}</div>
  </section>
)

export const Row = ({ children }: { children: ReactNode }) => (
  <div className="flex flex-wrap items-center gap-2">{children}</div>
)
