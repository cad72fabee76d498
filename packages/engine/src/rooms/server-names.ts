/**
 * Shared names; the tool server with `room_attach` registers under the second.
 */
export const ROOMS_SERVER = 'pelmoria-rooms'
export const ROOM_ANSWER_SERVER = 'pelmoria-room-answer'
