import {
  type Actor,
  type ActorSeat,
  actorTransform,
  entering,
  poseOf,
  reseated,
  restsUntil,
  type Spots,
  sitting,
  step,
} from './actors'

/** Seats that appear this soon after the map opens start seated. Later ones walk in. */
const OPENING_MS = 1500
/** Limits the time step, so that nobody jumps after a pause. */
const LONGEST_FRAME_MS = 100

/** The characters of one map. Sets their positions directly on the elements, so that walking causes no React render. */
export class Cast {
  private actors = new Map<string, Actor>()
  private readonly elements = new Map<string, HTMLElement>()
  private seats: readonly ActorSeat[] = []
  private spots: Spots = new Map()
  private openedAt: number | undefined

  constructor(private readonly rng = Math.random) {}

  /** Returns the function that removes the element. */
  register(id: string, element: HTMLElement): () => void {
    this.elements.set(id, element)
    const actor = this.actors.get(id)
    if (actor) this.paint(actor)
    return () => void this.elements.delete(id)
  }

  /** Creates a character for each seat, and keeps those that are known. With `still`, everybody sits at once. */
  seat(seats: readonly ActorSeat[], spots: Spots, now: number, still: boolean): void {
    this.openedAt ??= now
    const opening = now - this.openedAt < OPENING_MS
    const before = this.actors
    this.seats = seats
    this.spots = spots
    this.actors = new Map()
    for (const seat of seats) {
      const known = before.get(seat.id)
      if (still || (opening && !known)) this.updateActor(sitting(seat, now, this.rng))
      else this.updateActor(known ? reseated(known, seat) : entering(seat))
    }
  }

  /**
   * Moves the characters until the returned function is called. Call it again after `seat`. It requests frames only
   * while somebody walks, since each frame makes the page update the animations of all who sit.
   */
  run(): () => void {
    let request = 0
    let timer: ReturnType<typeof setTimeout> | undefined
    const scheduleFrame = (last?: number) => {
      const rests = this.seats.map(({ id, state }) => restsUntil(this.actors.get(id) as Actor, state))
      const wait = Math.min(...rests) - performance.now()
      if (wait <= 0) {
        request = requestAnimationFrame((now) => {
          this.advance(now, now - (last ?? now))
          scheduleFrame(now)
        })
      } else if (Number.isFinite(wait)) timer = setTimeout(() => scheduleFrame(), wait)
    }
    scheduleFrame()
    return () => {
      cancelAnimationFrame(request)
      clearTimeout(timer)
    }
  }

  advance(now: number, elapsed: number): void {
    const dt = Math.min(elapsed, LONGEST_FRAME_MS)
    const away = ({ mode }: Actor) => Number(mode !== 'sit')
    const awayByRoom = new Map<string, number>()
    for (const actor of this.actors.values())
      awayByRoom.set(actor.room, (awayByRoom.get(actor.room) ?? 0) + away(actor))
    for (const { id, room, state } of this.seats) {
      const actor = this.actors.get(id) as Actor
      const others = (awayByRoom.get(room) ?? 0) - away(actor)
      const next = step(actor, {
        now,
        dt,
        state,
        spots: this.spots.get(room) ?? [],
        othersAway: others,
        rng: this.rng,
      })
      if (next === actor) continue
      awayByRoom.set(room, others + away(next))
      this.updateActor(next)
    }
  }

  private updateActor(actor: Actor): void {
    this.actors.set(actor.id, actor)
    this.paint(actor)
  }

  private paint(actor: Actor): void {
    const element = this.elements.get(actor.id)
    if (!element) return
    const { style, dataset } = element
    style.transform = actorTransform(actor.at, actor.facing)
    const pose = poseOf(actor)
    if (dataset.pose !== pose) dataset.pose = pose
    if (dataset.facing !== actor.facing) dataset.facing = actor.facing
  }
}
