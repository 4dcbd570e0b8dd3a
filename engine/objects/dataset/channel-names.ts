import type { NameOrder } from 'engine/protocol/types';
import { uniqueName } from './unique-name';

/** What a channel is called, and what it is called by. */
export interface NamedChannel {
  readonly id: string;
  /** What the user asked for; kept beside the name given, to be tried again when it is free. '' = none. */
  wantedName: string;
  /** Unique within the subject. */
  name: string;
  /** What its device or calculation calls it. */
  defaultName: string;
  /** Of two channels that ask for the same name, the lower one has it. */
  precedence: number;
  /** The same for when all have one subject, or for when each has its own: for whichever is not so now. */
  otherPrecedence: number;
  /** The precedence that it has with its default name. */
  defaultPrecedence: number;
}

/** Who has a name, and whose it is. */
export interface NameOwners<One extends NamedChannel> {
  /** All whose names count, in any order. */
  readonly named: readonly One[];
  subjectOf(channel: One): string;
  /** What its data, its device or its calculation calls it by now. */
  defaultNameOf(channel: One): string;
  /** The highest that any channel has, also one that only may come back. */
  readonly lastPrecedence: number;
}

/**
 * Gives channels their names: no two of one subject have the same.
 *
 * A name stays as long as its channel asks for it. What somebody gives up or asks for is settled among those who ask for the
 * same, by who did so first.
 */
export class ChannelNames<One extends NamedChannel> {
  /** Names that are shown have changed. */
  onRenamed: (ids: string[]) => void = () => {};

  constructor(private readonly owners: NameOwners<One>) {}

  /** Answers the name really given; '' takes the user's name away. */
  rename(channel: One, name: string): string {
    if (name !== channel.wantedName) {
      const former = channel.name;
      channel.wantedName = name;
      if (name) this.putLast(channel);
      else putPrecedence(channel, channel.defaultPrecedence);
      this.settleRivals(former, askedName(channel));
    }
    return channel.name;
  }

  /** Some get another subject. Whoever comes to a subject leaves the names to those that are there. */
  changeSubjects(change: () => void): void {
    const before = this.inOrder.map(one => ({ one, subject: this.owners.subjectOf(one) }));
    change();
    const moved = before.filter(entry => this.owners.subjectOf(entry.one) !== entry.subject).map(({ one }) => one);
    const { lastPrecedence } = this.owners;
    for (const [place, one] of moved.entries()) one.precedence = lastPrecedence + 1 + place;
    if (moved.length > 0) this.settleRivals(...moved.flatMap(one => [one.name, askedName(one)]));
  }

  /** Inputs or data come and go. Who comes, or asks for another name, may choose one when those that are there have theirs. */
  changeChannels(change: () => void): void {
    const before = new Map(this.inOrder.map(channel => [channel, askedName(channel)]));
    change();
    this.followDefaults();
    const now = this.inOrder;
    const came = now.filter(channel => before.get(channel) !== askedName(channel));
    const stayed = now.filter(channel => !came.includes(channel));
    if (stayed.some(({ precedence }) => precedence >= (came[0]?.precedence ?? Number.POSITIVE_INFINITY))) {
      const { lastPrecedence } = this.owners;
      for (const [place, channel] of came.entries()) {
        putPrecedence(channel, lastPrecedence + 1 + place);
        channel.defaultPrecedence = channel.precedence;
      }
    }
    this.settle();
  }

  /**
   * Put back by an undo, it gives all their names back, except those that others have now who are not in it. Without the names
   * themselves they are settled anew in this order.
   */
  get order(): NameOrder {
    const named = this.inOrder;
    return {
      order: Object.fromEntries(named.map(({ id, precedence }) => [id, precedence])),
      otherOrder: Object.fromEntries(named.map(({ id, otherPrecedence }) => [id, otherPrecedence])),
      names: Object.fromEntries(named.map(({ id, name }) => [id, name])),
    };
  }
  set order({ order, otherOrder = {}, names }: NameOrder) {
    for (const channel of this.owners.named) {
      channel.precedence = order[channel.id] ?? channel.precedence;
      channel.otherPrecedence = otherOrder[channel.id] ?? channel.otherPrecedence;
    }
    const isNew = ({ id }: One) => names !== undefined && !(id in names);
    this.give(({ id, name }) => names && (names[id] ?? name), isNew);
  }

  /** To be called when something has changed under which names are kept. */
  settle(): void {
    this.give(({ name }) => name);
  }

  /** A name has become free, or another one is asked for: whoever asks for one of them chooses anew. */
  settleRivals(...names: string[]): void {
    this.give(one => (names.some(name => isMadeFrom(askedName(one), name)) ? undefined : one.name));
  }

  /** It leaves the name that it asks for to all others. */
  putLast(channel: One): void {
    putPrecedence(channel, this.owners.lastPrecedence + 1);
  }

  /** Whoever has a name to keep, and asks for it, has it before others choose. */
  private give(nameToKeep: (channel: One) => string | undefined, isFirst: (channel: One) => boolean = () => false) {
    this.followDefaults();
    const named = this.inOrder;
    const given = new Map<One, string>();
    const taken = new Set<string>();
    const keyOfName = (channel: One, name: string) => JSON.stringify([this.owners.subjectOf(channel), name]);
    const give = (channel: One, name: string) => {
      given.set(channel, name);
      taken.add(keyOfName(channel, name));
    };
    for (const channel of named.toSorted((a, b) => Number(isFirst(b)) - Number(isFirst(a)))) {
      const name = nameToKeep(channel);
      if (name && isMadeFrom(askedName(channel), name) && !taken.has(keyOfName(channel, name))) give(channel, name);
    }
    const renamed: string[] = [];
    for (const channel of named) {
      const isTaken = (name: string) => taken.has(keyOfName(channel, name));
      if (!given.has(channel)) give(channel, uniqueName(askedName(channel), isTaken));
      const name = given.get(channel) ?? '';
      if (name !== channel.name && channel.name !== '') renamed.push(channel.id);
      channel.name = name;
    }
    if (renamed.length > 0) this.onRenamed(renamed);
  }

  private followDefaults(): void {
    for (const channel of this.owners.named) channel.defaultName = this.owners.defaultNameOf(channel);
  }

  /** Those first that may choose first. */
  private get inOrder(): One[] {
    return this.owners.named.toSorted((a, b) => a.precedence - b.precedence);
  }
}

export const askedName = ({ wantedName, defaultName }: NamedChannel): string => wantedName || defaultName;

/** Whether it is the name asked for, or this with the number that made it unique. */
const isMadeFrom = (asked: string, name: string): boolean =>
  name === asked || (name.startsWith(`${asked} (`) && /^\d+\)$/.test(name.slice(asked.length + 2)));

function putPrecedence(channel: NamedChannel, precedence: number): void {
  channel.precedence = precedence;
  channel.otherPrecedence = precedence;
}
