export interface Range {
  start: number;
  end: number;
}

export interface RangeEntry<Data> extends Range {
  data: Data;
}

/** Of half-open ranges: those that only touch do not meet, and an end is no part of its range. */
const rangesIntersect = (a: Range, b: Range): boolean => a.start < b.end && b.start < a.end;
const rangeContainsPosition = ({ start, end }: Range, position: number): boolean => start <= position && position < end;
const rangeFullyContains = (outer: Range, inner: Range): boolean =>
  outer.start <= inner.start && inner.end <= outer.end;

const getBinarySplitRange = ({ start, end }: Range): [lower: Range, upper: Range] => {
  const middle = (start + end) / 2;
  return [
    { start, end: middle },
    { start: middle, end },
  ];
};

class BinaryRangeTreeNode<Data> implements Range {
  readonly data: RangeEntry<Data>[] = [];
  leftChild: BinaryRangeTreeNode<Data> | undefined;
  rightChild: BinaryRangeTreeNode<Data> | undefined;

  constructor(
    readonly start: number,
    readonly end: number,
  ) {}

  rangeIsSmallestThatCanFullyContain(range: Range): boolean {
    return rangeFullyContains(this, range) && !getBinarySplitRange(this).some(half => rangeFullyContains(half, range));
  }

  addChildrenIfNeeded(): void {
    if (this.leftChild) return;
    const [lower, upper] = getBinarySplitRange(this);
    this.leftChild = new BinaryRangeTreeNode(lower.start, lower.end);
    this.rightChild = new BinaryRangeTreeNode(upper.start, upper.end);
  }
}

/**
 * Finds ranges in [0, world length] by a position or by a range that they meet, without looking at all of them. Empty ranges,
 * and those that leave the world, are not taken. Each range is held by the smallest node that has room for it.
 */
export class BinaryRangeTree<Data> {
  private readonly root: BinaryRangeTreeNode<Data>;

  constructor(worldLength: number) {
    this.root = new BinaryRangeTreeNode(0, worldLength);
  }

  get worldLength(): number {
    return this.root.end - this.root.start;
  }

  insert(entry: RangeEntry<Data>): void {
    if (!this.accepts(entry)) return;
    let node = this.root;
    while (!node.rangeIsSmallestThatCanFullyContain(entry)) {
      node.addChildrenIfNeeded();
      const next = this.childFor(node, entry);
      if (!next) return;
      node = next;
    }
    node.data.push(entry);
  }

  /** The range must be the one with which the data was inserted. */
  remove(entry: RangeEntry<Data>): void {
    if (!this.accepts(entry)) return;
    let node: BinaryRangeTreeNode<Data> | undefined = this.root;
    while (node && !node.rangeIsSmallestThatCanFullyContain(entry)) node = this.childFor(node, entry);
    if (!node) return;
    const others = node.data.filter(({ data }) => data !== entry.data);
    node.data.splice(0, node.data.length, ...others);
  }

  /** Long ranges first. */
  find(position: number): Data[] {
    const found: Data[] = [];
    let node: BinaryRangeTreeNode<Data> | undefined = this.root;
    while (node && rangeContainsPosition(node, position)) {
      for (const entry of node.data) if (rangeContainsPosition(entry, position)) found.push(entry.data);
      const { leftChild, rightChild }: BinaryRangeTreeNode<Data> = node;
      node = leftChild && rangeContainsPosition(leftChild, position) ? leftChild : rightChild;
    }
    return found;
  }

  /** Some of them may lie beside the range. */
  findInRange(range: Range): Data[] {
    const found: Data[] = [];
    const visit = ({ leftChild, rightChild, data }: BinaryRangeTreeNode<Data>): void => {
      if (leftChild && rangesIntersect(leftChild, range)) visit(leftChild);
      for (const entry of data) found.push(entry.data);
      if (rightChild && rangesIntersect(rightChild, range)) visit(rightChild);
    };
    visit(this.root);
    return found;
  }

  private accepts({ start, end }: Range): boolean {
    return start < end && start >= this.root.start && end <= this.root.end;
  }
  private childFor({ leftChild, rightChild }: BinaryRangeTreeNode<Data>, range: Range) {
    return leftChild && rangesIntersect(leftChild, range) ? leftChild : rightChild;
  }
}
