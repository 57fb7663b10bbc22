import { quietly } from './quietly';
import { wait } from './wait';
const GATHER_MS = 200;
const MOST_IDS = 100;
/** For this time, a record isn't requested again after its request has failed. */
export const RETRY_MS = 60_000;

interface Batch<T> {
  ids: number[];
  records: Promise<T[]>;
}

/**
 * Loads records by id when they are needed, and caches them. Up to 100 ids that are needed within 200 ms go into one
 * request.
 */
export class QvLocalCache<T extends { id: number }> {
  private readonly held = new Map<number, T | null | Promise<T | null>>();
  private batch?: Batch<T>;
  private last?: Promise<unknown>;

  constructor(private readonly fetch: (ids: number[]) => Promise<T[]>) {}

  /** Resolves with null if the back end doesn't know the record, or if the request fails. */
  async getLocalData(id: number): Promise<T | null> {
    if (!this.held.has(id)) this.held.set(id, this.load(id));
    return this.held.get(id)!;
  }

  /** Returns the record if it is cached. Otherwise, starts loading it, so that a template can show it later. */
  getOrStartLoading(id: number): T | undefined {
    const record = this.held.get(id);
    if (record === undefined) void this.getLocalData(id);
    return record && 'id' in record ? record : undefined;
  }

  setLocalData(record: T): void {
    this.held.set(record.id, record);
  }

  private async load(id: number): Promise<T | null> {
    if (!this.batch || this.batch.ids.length === MOST_IDS) this.batch = this.startBatch();
    const { ids, records } = this.batch;
    ids.push(id);
    const record = await records.then(
      all => all.find(each => each.id === id) ?? null,
      () => {
        setTimeout(() => this.held.delete(id), RETRY_MS);
        return null;
      },
    );
    this.held.set(id, record);
    return record;
  }

  /** Begins a batch. Its request is sent after 200 ms, and not before the request of the previous batch has ended. */
  private startBatch(): Batch<T> {
    const ids: number[] = [];
    const gathered = wait(GATHER_MS);
    const records = Promise.all([gathered, this.last]).then(() => {
      if (this.batch === batch) this.batch = undefined;
      return this.fetch(ids);
    });
    this.last = quietly(records);
    const batch = { ids, records };
    return batch;
  }
}
