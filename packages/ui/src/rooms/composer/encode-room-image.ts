import { ROOM_IMAGE_BYTES, type RoomImage } from '@pelmoria/contract'
import { shrinkImage } from '../../attachments'

export const roomImageUrl = ({ type, data }: RoomImage): string => `data:${type};base64,${data}`

/** Shrinks a picture until it fits into one document of the rooms' database. */
export const encodeRoomImage = (file: Blob): Promise<RoomImage> => shrinkImage(file, ROOM_IMAGE_BYTES)
