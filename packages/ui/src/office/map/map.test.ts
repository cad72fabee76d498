/*
 * Checks the office map without a browser: sprites and looks, the arithmetic of the layout, the
 * order and ids of rooms and seats, and the movement of the characters. The movement tests share
 * `stage`, which puts a Cast on plain objects in place of elements and fixes the random numbers,
 * so that each moment can be calculated. Two of them move time by hand through `play`, the last
 * one lets `run` schedule its own frames on fake timers.
 */
import type { OfficeRoom, OfficeView } from '@pelmoria/contract'
import { expect, onTestFinished, test, vi } from 'vitest'
import { FRAMES, lookOf, person } from '../art/person'
import { runsOf, widthOf } from '../art/sprite'
import { findSeat, loungeRoom, mapRooms } from '../map-rooms'
import type { ActorSeat } from './actors'
import { Cast } from './cast'
import { COMPACT, packRooms, packTables, seatPoint, tableSize, wallDecor, wanderSpots } from './layout'

test('a sprite is its runs of known letters, and as wide as its longest row', () => {
  const sprite = { rows: ['aa?a', '. b', 'bbbbb'], palette: { a: 'red', b: 'blue' } }
  // Each run reads as x, y, length and colour. The unknown "?" splits the first row into two runs.
  expect(runsOf(sprite).map(Object.values).join(' ')).toBe('0,0,2,red 3,0,1,red 2,1,1,blue 0,2,5,blue')
  expect(widthOf(sprite)).toBe(5)
})

test('a look follows from the standard hash of its seed, and every frame is 12 by 20', () => {
  const look = lookOf('abc') // 1a47e90b
  expect(look).toMatchObject({
    long: true,
    hair: '#c98b4a',
    skin: '#fde3cf',
    shirt: '#f08a4b',
    pants: '#3d4f6b',
  })
  for (const frame of FRAMES) {
    expect(person(frame, look, 'error', true, '민').rows.map((row) => row.length)).toEqual(Array(20).fill(12))
  }
})

test('tables, seats and furniture have their places', () => {
  // A width of 520 gives two columns. The first row is as high as its largest table plus 120, so
  // 248, and has its centre at 104 + 124 = 228. The second starts at 352 and is 188 high.
  expect(packTables([8, 3, 1], 520)).toEqual({
    tables: [
      { cx: 130, cy: 228, size: 128 },
      { cx: 390, cy: 228, size: 88 },
      { cx: 130, cy: 446, size: 68 },
    ],
    height: 540,
  })
  // Four seats give 88 * 0.7, about 62, which the minimum raises to 64.
  expect([4, 5, 7].map((seats) => tableSize(seats, COMPACT))).toEqual([64, 76, 90])
  expect([0, 1, 2, 3].map((i) => Object.values(seatPoint(i, 4, 88))).join(' ')).toBe('0,-70 70,0 0,70 -70,0')
  expect(wallDecor(240).map(({ x }) => x)).toEqual([12, 72, 180])
  expect(wallDecor(520).map(({ x }) => x)).toEqual([12, 72, 118, 248, 420, 460])
  const spots = wanderSpots({ w: 520, h: 400, tables: [{ cx: 130, cy: 228, size: 128 }], desk: true })
  expect(spots).toHaveLength(8)
  // The limits are those of `wanderSpots`: 128 / 2 + 62 = 126 around the table, and 400 - 76 = 324
  // for the desk.
  expect(spots.filter(({ x, y }) => Math.hypot(x - 130, y - 228) < 126 || (x < 200 && y > 324))).toEqual([])
})

// Two columns need 2 * 240 + 40 = 520 pixels, so at 519 even the own room is one column wide. At
// 840 the lounge shares a row with the own room and is stretched to its height.
test.each([
  [519, 'me 0,0 240x364; lounge 0,404 240x324; off 0,768 240x200'],
  [520, 'me 0,0 520x364; lounge 0,404 240x324; off 280,404 240x324'],
  [840, 'me 0,0 520x364; lounge 560,0 240x364; off 0,404 240x200'],
])('a floor of %i pixels holds %s', (width, expected) => {
  // The input is in reverse order, so the expected places also prove the sorting.
  const rooms = ['off', 'lounge', 'me'].map((id) => ({
    id,
    mine: id === 'me',
    lounge: id === 'lounge',
    off: id === 'off',
    seatCounts: [1],
  }))
  const placed = packRooms(rooms, width).rooms.map(({ id, x, y, w, h }) => `${id} ${x},${y} ${w}x${h}`)
  expect(placed.join('; ')).toBe(expected)
})

test('the lounge seats seven members and the AI, and lies between the own room and the others', () => {
  const lounge = {
    rooms: [],
    tables: [{ id: 'r', name: '기획', initials: [...'가나다라마바사아자차'], aiPending: 2 }],
    aiRequests: 2,
  }
  const view = {
    at: 1,
    rooms: [
      { id: 'me', mine: true, tables: [] },
      { id: 'pc', mine: false, tables: [] },
    ] as Partial<OfficeRoom>[],
  } as OfficeView
  // Ten members and the AI make eleven for eight seats, which leaves three.
  expect(loungeRoom(lounge, 1).tables[0]?.more).toBe(3)
  // The AI takes the last seat, index 7. The lounge is not an own room, so the id is made from the
  // place.
  expect(findSeat(view, lounge, 'lounge/r/7')?.seat).toMatchObject({
    ai: true,
    state: 'approval',
    ask: '@AI 요청 2',
  })
  expect(mapRooms(view, lounge).map(({ room }) => room.id)).toEqual(['me', 'lounge', 'pc'])
  expect(mapRooms(view, { rooms: [], tables: [], aiRequests: 0 })).toHaveLength(2)
})

/** Three idle characters. The random numbers make each of them get up, and their only target is 84 pixels away. */
const stage = () => {
  // With 0 each random duration is its minimum: 3000 ms of sitting at first, 2500 ms at the
  // target, 8000 ms after the return.
  const cast = new Cast(() => 0)
  const spots = new Map([['me', [{ x: 16, y: 200 }]]])
  const seats = ['a', 'b', 'c'].map(
    (id): ActorSeat => ({ id, room: 'me', home: { x: 100, y: 200 }, state: 'idle' }),
  )
  // The element "new" has no character yet, so it stays unpainted and `poses` trims its empty
  // entry.
  const elements = ['a', 'b', 'c', 'new'].map((id) => {
    const element = { style: {}, dataset: {} } as HTMLElement
    cast.register(id, element)
    return element
  })
  let now = 0
  const seat = (next: ActorSeat[], still = false) => cast.seat(next, spots, now, still)
  seat(seats)
  return {
    cast,
    seats: seats as [ActorSeat, ActorSeat, ActorSeat],
    seat,
    poses: () =>
      elements
        .map(({ dataset }) => dataset.pose)
        .join(' ')
        .trim(),
    place: (index: number) => elements[index]?.style.transform,
    play(ms: number, frame = 100) {
      for (const end = now + ms; now < end; ) {
        now += frame
        cast.advance(now, frame)
      }
    },
  }
}

test('two stroll at a time, and one that gets work hurries back and stays', () => {
  const {
    seats: [a, b, c],
    seat,
    poses,
    place,
    play,
  } = stage()
  play(3000)
  expect(poses()).toBe('walk walk sit')
  // The step is limited to 100 ms, so the character moves 4.2 pixels, from 100 to 95.8, and not
  // the 210 of five seconds.
  play(5000, 5000) // one frame after a pause
  expect(place(0)).toBe('translate(84px, 160px) scaleX(-1)')
  play(2000)
  expect(poses()).toBe('stand stand sit')
  seat([{ ...a, state: 'working' }, b, c])
  // One frame turns the character round, and ten more cover the 84 pixels at 9 pixels each.
  play(1100)
  expect([poses(), place(0)]).toEqual(['sit stand sit', 'translate(88px, 160px)'])
  // The third was refused at 3000 and 9000 because two were away. Its next try, at 15000,
  // succeeds.
  play(4000)
  expect(poses()).toBe('sit sit walk')
})

test('a later seat walks in from the door; under reduced motion everybody sits at once', () => {
  const { seats, seat, poses, place, play } = stage()
  const more = [...seats, { ...seats[0], id: 'new' }]
  // Goes past the opening 1500 ms, after which an unknown seat enters by the door.
  play(3500)
  seat(more)
  expect([poses(), place(3)]).toEqual(['walk walk sit walk', 'translate(12px, 88px)'])
  seat(more, true)
  expect([poses(), place(3)]).toEqual(['sit sit sit sit', 'translate(88px, 160px)'])
})

test('frames are asked for only while somebody walks', () => {
  vi.useFakeTimers()
  // A frame comes every 20 ms, about 50 per second, so the stroll of two seconds takes about 100.
  const request = vi.fn((frame: FrameRequestCallback) => setTimeout(() => frame(performance.now()), 20))
  vi.stubGlobal('requestAnimationFrame', request).stubGlobal('cancelAnimationFrame', clearTimeout)
  onTestFinished(() => void vi.unstubAllGlobals().useRealTimers())
  const { cast, seats, seat, poses } = stage()
  const framesIn = (ms: number) => {
    request.mockClear()
    vi.advanceTimersByTime(ms)
    return request.mock.calls.length
  }

  const stop = cast.run()
  // Nobody is due before 3000 ms, so a single timeout does the waiting.
  expect(framesIn(2900)).toBe(0)
  expect(framesIn(2500)).toBeGreaterThan(90)
  expect([framesIn(1000), poses()]).toEqual([0, 'stand stand sit'])
  stop()
  expect(vi.getTimerCount()).toBe(0)

  seat(seats.map((one) => ({ ...one, state: 'working' })))
  // `run` must be called again, since `seat` does not schedule anything.
  cast.run()
  framesIn(1100)
  // Those who sit and work rest without end, so neither a frame nor a timeout remains.
  expect([vi.getTimerCount(), poses()]).toEqual([0, 'sit sit sit'])
})
