export { engineRoomsApi, type RoomsApi } from './client/rooms-api'
export { type Lounge, useLounge } from './state/use-lounge'
export { useMe } from './state/use-me'
