/*
 * Checks that an origin passes only in the exact form URL gives back, without trailing slash,
 * capitals or default port, and over https or loopback http.
 */
import { expect, test } from 'vitest'
import { isAllowedOrigin } from './origin'

test.each([
  ['https://relay.example', true],
  ['http://127.0.0.1:8080', true],
  ['http://[::1]:8080', true],
  ['http://192.168.0.2', false],
  ['https://relay.example/', false],
  ['https://Relay.example', false],
  ['https://relay.example:443', false],
  ['wss://relay.example', false],
  ['', false],
])('%s is allowed: %s', (origin, allowed) => {
  expect(isAllowedOrigin(origin)).toBe(allowed)
})
