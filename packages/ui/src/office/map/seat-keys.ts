import type { KeyboardEvent } from 'react'

/** Arrow keys move between seats: left and right around a table, up and down from table to table. */
export const moveBetweenSeats = (event: KeyboardEvent<HTMLElement>): void => {
  const tables = [...event.currentTarget.querySelectorAll('[data-table]')]
    .map((table) => [...table.querySelectorAll<HTMLElement>('[data-seat]')])
    .filter((seats) => seats.length > 0)
  const from = event.target as HTMLElement
  const t = tables.findIndex((seats) => seats.includes(from))
  const here = tables[t]
  if (!here) return
  const s = here.indexOf(from)
  const across = (seats: HTMLElement[] = []) => seats[s] ?? seats.at(-1)
  const target = {
    ArrowRight: here[(s + 1) % here.length],
    ArrowLeft: here.at(s - 1),
    ArrowDown: across(tables[t + 1]),
    ArrowUp: across(tables[t - 1]),
  }[event.key]
  if (!target) return
  event.preventDefault()
  target.focus()
}
