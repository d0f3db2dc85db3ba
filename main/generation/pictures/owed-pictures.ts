import { shape } from '../../../shared/basics/shape'
import { JsonFile, shortDigest } from '../../shell'
import type { PictureOrder } from './make-picture'

interface OwedPicture {
  convId: string
  /** What it was ordered with, not to be read. */
  order: string
  /** Where it lies at its service. */
  url: string
}

const { text, list, record } = shape

/** Pictures that are paid for and did not come. In a file, as the user may first have to top up, and close the program. */
export class OwedPictures {
  private readonly file: JsonFile<OwedPicture[]>
  private owed: OwedPicture[]

  constructor(path: string) {
    this.file = new JsonFile(path, list(record<OwedPicture>({ convId: text, order: text, url: text })))
    this.owed = this.file.content ?? []
  }

  add(order: PictureOrder, url: string): void {
    this.write([...this.owed, { ...named(order), url }])
  }

  /** The oldest one that was ordered with the very same. Whoever can't fetch it either adds it again. */
  take(order: PictureOrder): string | undefined {
    const wanted = named(order).order
    const found = this.owed.find(one => one.order === wanted)
    if (found) this.write(this.owed.filter(one => one !== found))
    return found?.url
  }

  dropConv(convId: string): void {
    if (this.owed.some(one => one.convId === convId)) this.write(this.owed.filter(one => one.convId !== convId))
  }

  private write(owed: OwedPicture[]): void {
    this.owed = owed
    this.file.tryWrite(JSON.stringify(owed))
  }
}

function named({ route: { provider, model }, input, convId = '' }: PictureOrder): Omit<OwedPicture, 'url'> {
  const { prompt, params, images, mask } = input
  const addresses = [...images, mask].map(file => file?.address)
  return { convId, order: shortDigest(JSON.stringify([convId, provider.id, model.id, prompt, params, addresses]), 40) }
}
