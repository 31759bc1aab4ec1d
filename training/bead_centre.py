"""The model that marks the centre of every bead in a picture, however small the beads and whether lines part them."""
import numpy as np
import torch
from torch import nn
from torch.nn import functional

from cell import layer
from trainer import HALF, Examples, save_onnx

PIECE = 192
HEAT = PIECE // 2
PIXELS = PIECE * PIECE * 3


def wider(width, spacing):
    return nn.Sequential(nn.Conv2d(width, width, 3, padding=spacing, dilation=spacing, bias=False),
                         nn.BatchNorm2d(width), nn.ReLU(inplace=True))


class BeadCentreNet(nn.Module):
    """Halves the picture three times, looks far around there, and goes back up to half its size."""

    def __init__(self, fine=16, middle=32, coarse=64):
        super().__init__()
        self.at_half = nn.Sequential(*layer(3, fine, 2), *layer(fine, fine))
        self.at_quarter = nn.Sequential(*layer(fine, middle, 2), *layer(middle, middle))
        self.at_eighth = nn.Sequential(*layer(middle, coarse, 2))
        self.around = nn.ModuleList([wider(coarse, spacing) for spacing in (1, 2, 4, 1)])
        self.up_quarter = nn.Sequential(nn.Conv2d(coarse, middle, 1), nn.Upsample(scale_factor=2))
        self.join_quarter = nn.Sequential(*layer(2 * middle, middle))
        self.up_half = nn.Sequential(nn.Conv2d(middle, fine, 1), nn.Upsample(scale_factor=2))
        self.join_half = nn.Sequential(*layer(2 * fine, fine))
        self.mark = nn.Conv2d(fine, 1, 1)

    def forward(self, img):
        half = self.at_half(img)
        quarter = self.at_quarter(half)
        x = self.at_eighth(quarter)
        for look in self.around:
            x = x + look(x)
        x = self.join_quarter(torch.cat([quarter, self.up_quarter(x)], 1))
        x = self.join_half(torch.cat([half, self.up_half(x)], 1))
        return self.mark(x)


def unpack(records):
    records = torch.from_numpy(np.stack(records))
    pictures = records[:, :PIXELS].reshape(-1, PIECE, PIECE, 3).permute(0, 3, 1, 2).float()
    heat = records[:, PIXELS:].reshape(-1, 1, HEAT, HEAT).float() / 255
    return (pictures / 255 - 0.5) / 0.25, heat


class BeadCentre:
    file = 'bcdetv1.onnx'
    net = BeadCentreNet
    exporter = 'bead-centres'
    judged = 480
    pictures = True
    batch = 8

    def examples(self, seed):
        return Examples(self.exporter, seed, keep=3000, fresh=1)

    def loss(self, net, examples, random):
        pictures, heat = unpack(examples.draw(random, self.batch))
        if random.random() < 0.5:
            pictures, heat = pictures.transpose(2, 3), heat.transpose(2, 3)
        with torch.autocast('cpu', dtype=torch.bfloat16, enabled=HALF):
            marks = net(pictures.contiguous(memory_format=torch.channels_last))
        return functional.binary_cross_entropy_with_logits(marks.float(), heat)

    def figures(self, net, records):
        """A bead is marked where its centre is the highest place around and above one half."""
        found = beads = stray = 0
        for start in range(0, len(records), 16):
            pictures, heat = unpack(records[start:start + 16])
            marks = torch.sigmoid(net(pictures))
            peaks = lambda map: (map == functional.max_pool2d(map, 3, 1, 1)) & (map > 0.5)
            near = lambda hits: functional.max_pool2d(hits.float(), 3, 1, 1) > 0
            truth, marked = peaks(heat), peaks(marks)
            found += (truth & near(marked)).sum().item()
            beads += truth.sum().item()
            stray += (marked & ~near(truth)).sum().item()
        return {'beads marked': round(100 * found / beads, 2), 'marks without a bead': round(100 * stray / beads, 2)}

    def save(self, net, path):
        save_onnx(net, torch.zeros(1, 3, PIECE, PIECE), path, input_names=['img'], output_names=['heat'],
                  dynamic_axes={'img': {2: 'height', 3: 'width'}, 'heat': {2: 'rows', 3: 'columns'}})
