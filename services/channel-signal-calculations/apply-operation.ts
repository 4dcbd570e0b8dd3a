/*
 * Describes where a calculation is applied, in a live form that holds the channel itself and a
 * stored form that holds its id. The constructor turns live into stored, and toOperation() goes
 * back by looking the id up in the channels given to it. findChannel() does the same lookup for
 * callers that can cope with a missing channel.
 */
import { requireExists } from 'libs/utility/assert';
import type { ChannelDescriptor } from 'libs/varn-channels/channel-descriptor';
import { z } from 'zod';

/** Where a calculation is applied. */
export interface ApplyOperation {
  channel: ChannelDescriptor;
  /** The signals that it is made from are shown in that channel, too. */
  includeSourceSignalsInChannel: boolean;
}

export const ApplyOperationSchema = z.object({
  channelDescriptorId: z.string().optional(),
  includeSourceSignalsInChannel: z.boolean().optional(),
});

export type StoredApplyOperation = z.infer<typeof ApplyOperationSchema>;

/**
 * Only the lookup by id is needed, so any list of channels with such a get() will do.
 */
interface HasChannels {
  get(id: string): ChannelDescriptor | undefined;
}

/** The stored form, which names the channel by its place. */
export class PersistApplyCalcOperation {
  /** Absent in old recordings, and once the channel has gone. */
  channelDescriptorId: string | undefined;
  /**
   * True holds only for an instance made without an operation. read() overwrites it even with
   * undefined, which toOperation() then takes as false.
   */
  includeSourceSignalsInChannel: boolean | undefined = true;

  constructor(operation?: ApplyOperation) {
    if (!operation) return;
    this.channelDescriptorId = operation.channel.id;
    this.includeSourceSignalsInChannel = operation.includeSourceSignalsInChannel;
  }

  static read(record: unknown): PersistApplyCalcOperation {
    const operation = new PersistApplyCalcOperation();
    const { channelDescriptorId, includeSourceSignalsInChannel } = ApplyOperationSchema.parse(record);
    operation.channelDescriptorId = channelDescriptorId;
    operation.includeSourceSignalsInChannel = includeSourceSignalsInChannel;
    return operation;
  }
  write(): StoredApplyOperation {
    const { channelDescriptorId, includeSourceSignalsInChannel } = this;
    return { channelDescriptorId, includeSourceSignalsInChannel };
  }
  clone(): PersistApplyCalcOperation {
    // Goes through the stored form, so a field that write() or the schema leaves out is lost in
    // the copy as well.
    return PersistApplyCalcOperation.read(this.write());
  }

  /**
   * Gives undefined in three cases: no id was stored, there are no descriptors, or none of them
   * has the id.
   */
  findChannel(descriptors: HasChannels | undefined): ChannelDescriptor | undefined {
    return this.channelDescriptorId === undefined ? undefined : descriptors?.get(this.channelDescriptorId);
  }
  /**
   * Strict counterpart of findChannel(): a missing id throws here, and the channel that is looked
   * up is required to exist.
   */
  toOperation(descriptors: HasChannels): ApplyOperation {
    if (this.channelDescriptorId === undefined) throw new Error('toOperation() failed: no channelDescriptorId');
    return {
      channel: requireExists(descriptors.get(this.channelDescriptorId)),
      includeSourceSignalsInChannel: this.includeSourceSignalsInChannel ?? false,
    };
  }
}
