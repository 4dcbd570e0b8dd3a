/*
 * Checks connections, line geometry, pointer gestures and the automatic layout on a small model
 * that is rebuilt before each test. The pointer tests put a view model on top of it, send presses,
 * moves and releases through its dispatcher, and read the outcome from mocked callbacks. The
 * layout tests call the layout functions directly and compare pixel positions, which follow from
 * the square nodes and the default gaps.
 */
import { Pos2d } from 'libs/geometry';
import { beforeEach, describe, expect, it, test, vi } from 'vitest';
import type { SurfaceEntity } from './components/diagram-interactions';
import { DiagramViewModel } from './components/diagram-view-model';
import { getPointOnLine, pathOfLine } from './components/line-geometry';
import { DiagramModel } from './diagram';
import { ConnectionEnd, connectionIsValid, DiagramConnection } from './diagram-connection';
import type { DiagramNode } from './diagram-node';
import { defaultDiagramTraits, type IDiagramTraits } from './diagram-traits';
import { DiagramColumns, fixupNodePositionsForNoOverlap } from './layout/diagram-columns';
import { layoutDiagram } from './layout/diagram-layout';
import { ensureNoOverlapWithExistingNodes } from './layout/place-node';

/** Nodes are 100 pixels square, with one notch at the middle of each side. */
const traits: IDiagramTraits = {
  ...defaultDiagramTraits(),
  // The defaults of these two throw, so a record that is to be laid out or drawn has to replace
  // them.
  inputYPositions: () => [0],
  outputYPositions: () => [0],
  // The index is ignored: inputs of one node share a point, and so do its outputs.
  notchPositioning: ({ layout: { x, y } }) => ({
    getInputPosition: () => Pos2d.from(x, y + 50),
    getOutputPosition: () => Pos2d.from(x + 100, y + 50),
    getNotchTopAndBottomY: () => ({ top: 44, bottom: 56 }),
  }),
  nodeAsDragSource: node => node,
  canDropEntityOntoConnection: () => true,
};

let model: DiagramModel;
/**
 * Undefined until the first `beforeEach` has run, hence the exclamation marks in the tests.
 */
let [a, b, c]: DiagramNode[] = [];
// The nodes stand at x = 0, 200 and 400 with 100 pixels free between neighbours. The one line runs
// from (100, 50) to (200, 50), and c starts without connections.
beforeEach(() => {
  model = new DiagramModel(traits);
  [a, b, c] = ['a', 'b', 'c'].map((displayName, i) => {
    const node = model.addNode('any', { displayName });
    node.layout.setPosition(i * 200, 0);
    return node;
  });
  model.addConnection(a!, 0, b!, 0);
});

test('a connection is valid while nothing feeds itself', () => {
  const isValid = (from: DiagramNode, to: DiagramNode) => connectionIsValid(new DiagramConnection(from, 0, to, 0));
  expect([isValid(b!, c!), isValid(b!, a!), isValid(a!, a!)]).toEqual([true, false, false]);
  // With a to b to c in place, c to a would close a circle through two connections, so the search
  // has to go deeper than direct neighbours.
  model.addConnection(b!, 0, c!, 0);
  expect(isValid(c!, a!)).toBe(false);
  // Nothing feeds itself here; the refusal by the type check is enough.
  expect(connectionIsValid(new DiagramConnection(a!, 0, c!, 0), () => false)).toBe(false);
});

test('lines leave and arrive horizontally, whichever end is further left', () => {
  const path = (x: number) => pathOfLine({ origin: Pos2d.from(x, 0), destination: Pos2d.from(100, 50) });
  expect(path(0)).toBe('M 0 0 C 100 0 0 50 100 50');
  // The path starts at the left end even when that is the destination, whereas `getPointOnLine`
  // still counts from the origin: part 0 is (200, 0).
  expect(path(200)).toBe('M 100 50 C 200 50 100 0 200 0');
  const line = { origin: Pos2d.from(200, 0), destination: Pos2d.from(100, 50) };
  expect([0, 0.5, 1].map(part => getPointOnLine(line, part))).toEqual([
    line.origin,
    Pos2d.from(150, 25),
    line.destination,
  ]);
});

test('a node is found by its name', () => {
  expect(model.getNode('b')).toBe(b);
  expect(() => model.getNode('d')).toThrow('Graph does not contain a node with name: d');
});

describe('the pointer', () => {
  const callbacks = {
    onRemoveNode: vi.fn(),
    onRemoveConnection: vi.fn(),
    onAddConnection: vi.fn(),
    onRerouteConnection: vi.fn(),
    onNodeWasDragMoved: vi.fn(),
    onInsertNode: vi.fn(),
  };
  let view: DiagramViewModel;
  beforeEach(() => {
    // The mocks are shared by the tests of this group, so calls counted in one would show up in
    // the next.
    vi.clearAllMocks();
    view = new DiagramViewModel(() => model, traits, callbacks);
  });
  // The entity gets the press first and the viewport second, so the second press must not undo the
  // choice made by the first. Without positions this is a click. The first position only sets
  // where the movement starts.
  function drag(entity: SurfaceEntity, ...positions: [x: number, y: number][]) {
    const { eventsDispatcher } = view;
    eventsDispatcher.onMouseDown(entity);
    eventsDispatcher.onMouseDown({ type: 'viewport', viewport: view.viewport });
    for (const [x, y] of positions) eventsDispatcher.onMouseMove(Pos2d.from(x, y));
    eventsDispatcher.onMouseUp();
  }
  const output = (node: DiagramNode): SurfaceEntity => ({ type: 'notch', notch: { node, index: 0, type: 'output' } });

  it('chooses what it clicks, which the delete key removes', () => {
    const [connection] = view.connections;
    drag({ type: 'node', node: b! });
    view.eventsDispatcher.onDeleteKeyPressed();
    expect(callbacks.onRemoveNode).toHaveBeenCalledExactlyOnceWith(b);
    drag({ type: 'connection', connection: connection! });
    view.eventsDispatcher.onDeleteKeyPressed();
    expect(callbacks.onRemoveConnection).toHaveBeenCalledExactlyOnceWith(a, 0, b, 0);
    drag({ type: 'viewport', viewport: view.viewport });
    // A click on the empty viewport clears the selection, and none of the clicks counted as a
    // move.
    expect([view.selection?.selectedEntity, callbacks.onNodeWasDragMoved.mock.calls]).toEqual([undefined, []]);
  });

  it('moves nodes as far as it moves itself, at every scale', () => {
    view.viewport.scale = 0.5;
    drag({ type: 'node', node: c! }, [10, 10], [20, 15]);
    // The pointer goes 10 right and 5 down after its first position. At scale 0.5 that is 20 and
    // 10 in the diagram, so c goes from 400 to 420.
    expect(c!.layout).toMatchObject({ x: 420, y: 10 });
    expect(callbacks.onNodeWasDragMoved).toHaveBeenCalledOnce();
  });

  it('drops a node into a line, unless that has connections of its own', () => {
    const [connection] = view.connections;
    // Released at (150, 50), the middle of the line from a to b. The mock inserts nothing, so c is
    // still unconnected afterwards.
    drag({ type: 'node', node: c! }, [410, 10], [150, 50]);
    expect(callbacks.onInsertNode).toHaveBeenCalledExactlyOnceWith(c, connection);
    drag({ type: 'node', node: c! }, [150, 50], [150, 300]);
    drag({ type: 'node', node: b! }, [210, 10], [150, 50]);
    expect(callbacks.onInsertNode).toHaveBeenCalledOnce();
    // The two moves are c being taken away from the line and b, which is already connected, being
    // dropped on it. The insertion does not count as a move.
    expect(callbacks.onNodeWasDragMoved).toHaveBeenCalledTimes(2);
  });

  it('draws connections to inputs that may take them', () => {
    // The input of c is at (400, 50), so a release about five pixels away still reaches it.
    drag(output(b!), [310, 50], [395, 52]);
    expect(callbacks.onAddConnection).toHaveBeenCalledExactlyOnceWith(b, 0, c, 0);
    drag(output(b!), [310, 50], [0, 50]); // would feed itself
    drag(output(b!), [310, 50], [500, 50]); // another output
    expect(callbacks.onAddConnection).toHaveBeenCalledOnce();
    expect(view.dragDrop?.draggingLine).toBeUndefined();
  });

  it('takes one end of a connection elsewhere', () => {
    const [connection] = view.connections;
    const end = new ConnectionEnd(connection!, 'destination');
    const dragEnd = (x: number) => drag({ type: 'connection-end', 'connection-end': end }, [200, 50], [x, 50]);
    // One pixel from where it was, the end is still at the input of b, so nothing is rerouted.
    dragEnd(201);
    expect(callbacks.onRerouteConnection).not.toHaveBeenCalled();
    dragEnd(400);
    // The origin a stays, b is left and c is taken; `true` says that it was the input end that
    // moved.
    expect(callbacks.onRerouteConnection).toHaveBeenCalledExactlyOnceWith(a, 0, b, 0, c, 0, true);
  });

  it('keeps what lies under it when the wheel turns', () => {
    const { viewport } = view;
    viewport.setOffset(Pos2d.from(-300, 20));
    const under = viewport.toWorldPos(Pos2d.from(100, 40));
    // Ten steps of 0.05 lead from 1 to 0.5; the further turns show that the scale stops there.
    // Only the sign of the 3 matters.
    for (let turns = 0; turns < 12; turns++) viewport.setScaleFromMouseWheelDelta(3, Pos2d.from(100, 40));
    expect(viewport.scale).toBe(0.5);
    const after = viewport.toWorldPos(Pos2d.from(100, 40));
    expect(after.x).toBeCloseTo(under.x);
  });
});

describe('the layout', () => {
  const positions = () => model.nodes.map(({ layout: { x, y } }) => [x, y]);

  it('lets data flow to the right', () => {
    // Takes the only input of b, so a no longer feeds it.
    model.addConnection(c!, 0, b!, 0);
    const last = model.addNode('any', { displayName: 'd' });
    model.addConnection(b!, 0, last, 0);
    model.addConnection(a!, 0, last, 1);
    layoutDiagram(model.nodes, traits);
    // In the order a, b, c, d. The chain c, b, d fills the columns at 0, 150 and 300, and a stands
    // in the column just before d, which it feeds. Halfway between a at 0 and b at 150, d gets 75.
    expect(positions()).toEqual([
      [150, 0],
      [150, 150],
      [0, 0],
      [300, 75],
    ]);
  });

  it('keeps nodes of one column apart, but not too far', () => {
    model.nodes.forEach(({ layout }, i) => {
      layout.depth = 0;
      layout.setPosition(0, [0, 10, 900][i]!);
    });
    fixupNodePositionsForNoOverlap(model.nodes, traits);
    // The second node needs 100 for the first and the smallest gap of 50, which gives 150. The
    // third is pulled up to 150 + 100 + 150, the largest gap.
    expect(positions().map(([, y]) => y)).toEqual([0, 150, 400]);
  });

  it('counts columns by their place, whatever their numbers are', () => {
    model.nodes.forEach(({ layout }, i) => {
      layout.depth = i + 1;
    });
    // The depths are 1, 2 and 3, yet the first column is asked for as 0 and begins at 0.
    expect([0, 1, 2].map(column => DiagramColumns.columnPosition(model.nodes, traits, column))).toEqual([0, 150, 300]);
  });

  it('moves a new node off one that it would hide', () => {
    c!.layout.setPosition(4, 3);
    ensureNoOverlapWithExistingNodes(model.nodes, c!, traits);
    // Both coordinates grow by 8. The new node may still overlap a, as long as it does not cover
    // it.
    expect(c!.layout).toMatchObject({ x: 12, y: 11 });
  });
});
