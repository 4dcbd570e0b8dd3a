/*
 * Builds the GLSL source of the two stages that turn the byte texture of events into marks. For
 * each pixel the fragment stage looks up the lane of its row, then the byte for its column in that
 * lane, which sets how strong the mark is. Rows flagged as outside the data search up to nine rows
 * ahead for a lane and draw rings; the lane's own rows draw dashed stems. Colours are written into
 * the source as constants, so different ones need a newly compiled program.
 */
import type { GlColor } from 'app/theme/theme-interfaces';
import { kEventTextureDataOffset, kEventTextureHeight, kEventTextureWidth } from './event-texture';

/**
 * Positions must already be in clip space, since nothing transforms them here. The varying has to
 * keep the name and type that the fragment stage declares, or the two will not link.
 */
export const kEventsVertexStage = `
  attribute vec2 position;
  attribute vec2 texcoord;
  varying vec2 uv;
  void main() {
    uv = texcoord;
    gl_Position = vec4(position, 0.0, 1.0);
  }`;

/**
 * GLSL ES 1.00 does not convert an int to a float, so a whole number needs its decimal point: 3072
 * becomes 3072.000000.
 */
const float = (value: number) => value.toFixed(6);
/** As the canvas has them, with the colour weighed by its alpha. */
const color = ([r, g, b, a]: GlColor) => `vec4(${[r * a, g * a, b * a, a].map(float).join(', ')})`;

/** Offsets in the texture are exact only in high precision. */
export const makeEventsFragmentStage = (marker: GlColor, focused: GlColor): string => `
  precision highp float;
  varying vec2 uv;
  uniform vec2 resolution;
  uniform vec2 mouse;
  uniform float xOffset;
  uniform float stride;
  uniform sampler2D eventTex;
  const float dataStart = ${float(kEventTextureDataOffset)};
  const vec2 size = vec2(${float(kEventTextureWidth)}, ${float(kEventTextureHeight)});

  float byteAt(float offset) {
    float row = floor(offset / size.x);
    return texture2D(eventTex, (vec2(offset - row * size.x, row) + 0.5) / size).r;
  }
  float laneAt(float row) {
    return row < dataStart ? floor(byteAt(row) * 255.0 + 0.5) : 255.0;
  }

  void main() {
    vec2 p = uv * resolution;
    p.x += xOffset;
    gl_FragColor = vec4(0.0);
    if (p.x < 0.0 || p.x >= resolution.x) return;

    float row = floor(p.y);
    float lane = laneAt(row);
    float header = 0.0;
    if (lane > 254.5) {
      for (int i = 1; i < 10; i++) {
        lane = laneAt(row + float(i));
        header = float(i);
        if (lane < 254.5) break;
      }
      if (lane > 254.5) return;
    }

    bool isFocused = mouse.y > 0.0 && mouse.y < resolution.y && abs(mouse.x - p.x) < 2.5;
    vec4 shade = isFocused ? ${color(focused)} : ${color(marker)};
    float event = dataStart + floor(p.x) + lane * stride;
    if (header == 0.0) {
      if (mod(row, 5.0) < 2.5) gl_FragColor = shade * byteAt(event);
      return;
    }
    for (int i = -3; i <= 3; i++) {
      float dx = float(i);
      if (event + dx < dataStart) continue;
      float fromRing = abs(distance(vec2(0.0, header - 0.5), vec2(dx, 4.5)) - 3.0);
      gl_FragColor = max(gl_FragColor, byteAt(event + dx) * 1.1 * shade * (1.0 - clamp(fromRing, 0.0, 1.0)));
    }
  }`;
