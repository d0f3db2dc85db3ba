import { expect, test } from 'vitest'
import { pictures } from '../../../desktop/system/pictures'
import { heicToJpeg } from './heic'

/** 64 × 32, its left half red, its right half blue. */
const photo = Buffer.from(
  [
    'AAAAHGZ0eXBoZWljAAAAAG1pZjFoZWljbWlhZgAAAvxtZXRhAAAAAAAAACFoZGxyAAAAAAAAAABwaWN0AAAAAAAAAAAAAAAAAAAA',
    'AA5waXRtAAAAAAACAAAAGGlkYXQAAAAAAEAAIAAAAAAAQAAgAAAAYGlsb2MBAAAAREAABAABAAAAAAAAAyAAAQAAAAAAAACHAAIA',
    'AQAAAAAAAAABAAAAAAAAAAgAAwAAAAAAAAOnAAEAAAAAAAAAFAAEAAEAAAAAAAAAAQAAAAgAAAAIAAAAYmlpbmYAAAAAAAQAAAAV',
    'aW5mZQIAAAEAAQAAaHZjMQAAAAAVaW5mZQIAAAAAAgAAZ3JpZAAAAAAVaW5mZQIAAAEAAwAAaHZjMQAAAAAVaW5mZQIAAAAABAAA',
    'Z3JpZAAAAAGxaXBycAAAAYRpcGNvAAAAdmh2Y0MBA3AAAAAAAAAAAAAe8AD8/fj4AAAPAyAAAQAYQAEMAf//A3AAAAMAkAAAAwAA',
    'AwAeugJAIQABACpCAQEDcAAAAwCQAAADAAADAB6gIIEFlurkprm4EBAwIAAAAwAgAAADACEiAAEABkQBwXPAiQAAABRpc3BlAAAA',
    'AAAAAEAAAABAAAAAFGlzcGUAAAAAAAAAQAAAACAAAAAQcGl4aQAAAAADCAgIAAAAcWh2Y0MBBAgAAAAAAAAAAAAe8AD8/Pj4AAAP',
    'AyAAAQAXQAEMAf//BAgAAAMAn/gAAAMAAB66AkAhAAEAJkIBAQQIAAADAJ/4AAADAAAewIIEFlurkprmwIAAAAMAgAAAAwCEIgAB',
    'AAZEAcFzwIkAAAAUaXNwZQAAAAAAAABAAAAAQAAAABRpc3BlAAAAAAAAAEAAAAAgAAAADnBpeGkAAAAAAQgAAAAnYXV4QwAAAAB1',
    'cm46bXBlZzpoZXZjOjIwMTU6YXV4aWQ6MQAAAAAlaXBtYQAAAAAAAAAEAAECgQIAAgIDhAADAoUGAAQDB4iJAAAANmlyZWYAAAAA',
    'AAAADmRpbWcAAgABAAEAAAAOZGltZwAEAAEAAwAAAA5hdXhsAAQAAQACAAAAo21kYXQAAACDKAGvCeA98yL///I/N//8sM7L+8XE',
    'V7//x1vDv9SWD//kFXphKDArh8lk5X86O69N7SfNFIsXpVdE5Sx/JXlgTR3PlJw8q7STuatHlmbTes7yVvKkVOrE7Dl629jWHJUn',
    'ZhbEUzFaSIQIdToTy3v9pesLqD+nDf35qor5QXPYyPuGh44AAAAQKAGuE8BrfEPeP8S709ORXA==',
  ].join(''),
  'base64',
)

test("an iPhone's photo becomes a JPEG, and a broken one nothing", async () => {
  const { width, height, bgra } = await pictures.decode((await heicToJpeg(photo, pictures)) ?? photo)
  const colourAt = (x: number) => [...bgra.subarray((16 * 64 + x) * 4, (16 * 64 + x) * 4 + 3)].map(part => part > 128)
  expect([width, height, colourAt(10), colourAt(54)]).toEqual([64, 32, [false, false, true], [true, false, false]])
  expect(await heicToJpeg(photo.subarray(0, 500), pictures)).toBeNull()
  expect(await heicToJpeg(Buffer.from('something else'), pictures)).toBeNull()
})
