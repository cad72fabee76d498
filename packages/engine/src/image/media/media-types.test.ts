/*
 * Checks type detection on short heads of files, including ones cut off one byte too early, and
 * the step from type to kind.
 */
import { describe, expect, test } from 'vitest'
import { kindOf, sniff, sniffMedia } from './media-types'

/**
 * Latin-1 turns each character into one byte. In UTF-8, "\x89" would become two.
 */
const bytes = (latin1: string) => Uint8Array.from(Buffer.from(latin1, 'latin1'))

describe('media type by the first bytes', () => {
  test.each([
    ['\x89PNG\r\n\x1a\n', 'image/png'],
    ['\x89PNG\r\n\x1a', null],
    ['\xff\xd8\xff', 'image/jpeg'],
    ['RIFF\0\0\0\0WEBP', 'image/webp'],
    ['RIFF\0\0\0\0WAVE', 'audio/wav'],
    ['RIFF\0\0\0\0AVI ', null],
    ['\0\0\0\x18ftypqt  ', 'video/quicktime'],
    ['\0\0\0\x18ftypM4B ', 'audio/mp4'],
    ['\0\0\0\x18ftypheic', 'video/mp4'],
    ['\0\0\0\x18ftypmp4', null],
    ['\x1a\x45\xdf\xa3', 'video/webm'],
    ['OggS', 'audio/ogg'],
    ['ID3', 'audio/mpeg'],
    ['\xff\xfb\x90', 'audio/mpeg'],
    ['\xff\xfb', null],
    ['\xff\x1b\x90', null],
    ['', null],
  ])('%j is %s', (head, type) => {
    expect(sniffMedia(bytes(head))).toBe(type)
    // `sniff` must agree for pictures and give null for clips and sounds.
    expect(sniff(bytes(head))).toBe(type?.startsWith('image/') ? type : null)
  })
})

test('a type gives its kind', () => {
  expect(['video/webm', 'audio/wav', 'image/png'].map(kindOf)).toEqual(['video', 'audio', 'image'])
})
