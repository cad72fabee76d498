// How rooms and seats are named and coloured, wherever the office shows them.
import type { OfficeRoom, OfficeSeat, SeatState } from '@pelmoria/contract'
import { ago } from '../kit'
import type { MapRoom, MapSeat } from './map-rooms'
import { type FILTERS, OFFICE, STATE_LABEL } from './texts'

export type Filter = (typeof FILTERS)[number][0]

const PLAIN_BUBBLE = 'border-border text-foreground'

/** A bubble must be opaque, so its translucent tint is a gradient over the page's background colour. */
export const STATE_STYLE: Record<SeatState, Record<'ring' | 'fill' | 'pill' | 'bubble', string>> = {
  working: { ring: 'border-info', fill: 'bg-info/15', pill: 'bg-info/10 text-info', bubble: PLAIN_BUBBLE },
  approval: {
    ring: 'border-warning',
    fill: 'bg-warning/20',
    pill: 'bg-warning/10 text-warning',
    bubble: 'border-warning bg-linear-to-b from-warning/10 to-warning/10 text-warning',
  },
  idle: {
    ring: 'border-muted-foreground/50',
    fill: 'bg-background',
    pill: 'bg-muted text-foreground',
    bubble: PLAIN_BUBBLE,
  },
  error: {
    ring: 'border-danger',
    fill: 'bg-danger/15',
    pill: 'bg-danger/10 text-danger',
    bubble: 'border-danger bg-linear-to-b from-danger/10 to-danger/10 text-danger',
  },
}

export const roomName = ({ mine, person, machine }: OfficeRoom): string =>
  mine ? OFFICE.mine(machine) : OFFICE.theirs(person, machine)

export const mapRoomName = ({ room, lounge }: MapRoom): string => (lounge ? OFFICE.lounge : roomName(room))

export const roomBadge = ({ state, lastSeen, mine }: OfficeRoom, now: number): string => {
  if (state === 'off') return lastSeen === null ? OFFICE.off : OFFICE.roomOff(ago(lastSeen, now))
  if (state === 'connecting') return OFFICE.roomConnecting
  return mine ? OFFICE.roomOnMine : OFFICE.roomOn
}

export const roomDot = (state: OfficeRoom['state']): string =>
  ({ on: 'bg-success', connecting: 'bg-warning', off: 'bg-muted-foreground/50' })[state]

export const helperName = (helper: string): string => (helper === 'codex' ? 'Codex' : 'Gemini')

export const seatTitle = ({ who, ai, title }: MapSeat): string => {
  if (who !== undefined) return OFFICE.person(who)
  return ai ? OFFICE.loungeAi : (title ?? OFFICE.privateTitle)
}

export const seatLabel = (seat: MapSeat): string => `${seatTitle(seat)} · ${STATE_LABEL[seat.state]}`

export const matches = (filter: Filter, { state }: OfficeSeat): boolean =>
  filter === 'all' || filter === state
