/*
 * Checks the two steps before a recording that need no browser: bringing the arguments within
 * bounds, and placing the clock script in the page.
 */
import { expect, test } from 'vitest'
import { animationOf } from './animation'
import { wrapAnimationPage } from './animation-page'

// For example, 4000 × 4000 is 16 million pixels where 3840 × 2160 are allowed, so both sides
// shrink by 0.72 to 2880. An odd 333 becomes 334, an unknown 48 fps becomes 30, and the string
// 'true' does not count as transparent.
test.each([
  [
    { duration: 0.2, fps: 48, width: 10 },
    { duration: 0.5, fps: 30, width: 64, height: 1080 },
  ],
  [
    { duration: 100, fps: '60', width: 4000, height: 4000 },
    { duration: 60, fps: 60, width: 2880, height: 2880 },
  ],
  [
    { duration: 100, width: 3840, height: 2160, transparent: true },
    { duration: 20, width: 1920, height: 1080 },
  ],
  [
    { width: 333, height: 'tall', transparent: 'true' },
    { duration: 5, width: 334, height: 1080, transparent: false },
  ],
  [
    { width: 1e6, height: 1 },
    { width: 8192, height: 64 },
  ],
])('%j is recorded as %j', (args, animation) => {
  expect(animationOf(args)).toMatchObject(animation)
})

test.each([
  ['<!doctype html><HTML><HEAD lang=en><script>$&</script>', '<!doctype html><HTML><HEAD lang=en>…<script>$&</script>'],
  ['<html lang=en><body><header>', '<html lang=en><head>…</head><body><header>'],
  [' <!DOCTYPE html><body>', '<!DOCTYPE html>…<body>'],
  ['<header>', '<!doctype html><html><head>…<meta charset="utf-8"></head><body><header></body></html>'],
])('the clock comes before all scripts of %s', (html, served) => {
  // Replaces the inserted script and style with one sign, so the expected strings show their place
  // and not their content.
  expect(wrapAnimationPage(html, false).replace(/<script>.*__tavrinSeek.*<\/style>/s, '…')).toBe(served)
})
